#pragma once

#include "coordination/DrawReserve.h"

// The former coordinator asks its reserve to give the role back. Its operator copies the request as a code from one computer
// to the other: "TVR1." and the request's JSON text, sealed under the competition's key and written in base64url.
struct ReturnRequest {
    Bytes32 package_digest {};
    DrawLanRelayProof proof;
    std::string request_id;

    static json::Table const fields;
};

Result<std::string> write_return_code(Bytes32 const& competition_key, ReturnRequest const&);

// draw_lan_conflict for anything but such a code of the same competition; white space in it does not count.
Result<ReturnRequest> open_draw_lan_return_request(Bytes32 const& competition_key, std::string_view copied);
