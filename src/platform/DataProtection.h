#pragma once

#include "base/Bytes.h"
#include "base/Result.h"

// Protects a secret that lies in the program's data folder, so that the folder is of no use to whoever copies it: another
// user, or another computer. It does not guard the secret from programs of the same user.
//
// What protects it is a key of 32 random bytes in the file data-protection.key of keys_folder(). A file that others may read
// is not used.
//
// Every failure is storage_unavailable.

// Makes the key when there is none. So protect the first secret of a store, and open it ever after: a store that has lost
// its key must not get another.
Result<Bytes> protect_data(ByteView secret);

Result<Bytes> unprotect_data(ByteView protected_secret);
