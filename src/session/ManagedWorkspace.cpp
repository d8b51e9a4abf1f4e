#include "session/ManagedWorkspace.h"

// No such workspace can be opened yet.
Result<> close_managed_workspace(ApplicationState&)
{
    return {};
}
