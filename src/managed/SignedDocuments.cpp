/*
 * Builds the colon-separated binding text without grant id, revision or times.
 */
#include "managed/SignedDocuments.h"

#include <fmt/format.h>

std::string OfflineGrant::binding_text() const
{
    return fmt::format("{}:{}:{}:{}:{}:{}", name_of(channel), account_id, installation_id, workspace_id, competition_id, package_sha256);
}
