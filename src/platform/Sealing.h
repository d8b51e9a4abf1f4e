#pragma once

#include <memory>
#include <string_view>

#include "base/Bytes.h"
#include "base/Result.h"

// Sealed records, digests and derived keys. Every failure is storage_unavailable; where another code fits the record's
// origin better, say so with TRY_OR.
//
// A sealed record is a record under AES-256-GCM:
//
//     offset  length  content
//     0       1       version, always 1
//     1       12      nonce, random for every sealing
//     13      16      authentication tag
//     29      n       the record, enciphered
//
// The associated data says what the record is and where it belongs. It is not stored: only who gives the same bytes
// again opens the record, so a record copied to another row or taken for another kind does not open.

constexpr std::size_t seal_overhead = 29;

Result<Bytes> seal_record(Bytes32 const& key, ByteView associated_data, ByteView record);

// A sealed record of less than one byte does not open.
Result<Bytes> open_sealed_record(Bytes32 const& key, ByteView associated_data, ByteView sealed);

Bytes32 sha256(ByteView);

// The same for what comes piece by piece.
class RunningSha256 {
public:
    RunningSha256();

    void add(ByteView);
    Bytes32 finish();

private:
    struct Free {
        void operator()(struct evp_md_ctx_st*) const;
    };

    std::unique_ptr<struct evp_md_ctx_st, Free> m_context;
};

Bytes32 hmac_sha256(Bytes32 const& key, ByteView message);
Bytes32 hkdf_sha256(Bytes32 const& key_material, Bytes32 const& salt, ByteView info);

// Takes the same time wherever the first difference lies. For secrets and what proves the knowledge of one.
bool equal_in_constant_time(ByteView, ByteView);
