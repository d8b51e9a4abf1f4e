/*
 * Admits a partner to a draw exchange on the local network by the permits of both sides. The
 * admission's check tests this computer's own enrollment, and meet swaps permits over the session
 * and returns a further check that also minds the partner's expiry. All of these callbacks share
 * one unchanging enrollment.
 */
#include "managed/LanAdmission.h"

#include <tuple>

namespace {

constexpr std::size_t longest_permit_frame = 4096;

struct PermitFrame {
    SignedOfflineDocument permit;

    static json::Table const fields;
};
constexpr json::Field frame_fields[] {
    json::field<&PermitFrame::permit>("permit"),
};
json::Table const PermitFrame::fields { "PermitFrame", json::open, frame_fields };

LanRole role_of(LanMode mode)
{
    return mode == LanMode::host ? LanRole::Coordinator : LanRole::Peer;
}

// Two copies of one competition have different grants, which have only this in common.
bool are_for_one_competition(OfflineGrant const& one, OfflineGrant const& other)
{
    constexpr auto origin = [](OfflineGrant const& grant) { return std::tie(grant.channel, grant.workspace_id, grant.competition_id, grant.package_sha256); };
    return origin(one) == origin(other);
}

// Answers the partner's.
Result<Bytes, LanError> exchange_frames(LanSession& session, LanMode mode, ByteView own)
{
    // The host writes first and the peer reads first. If both began by reading, each would wait
    // for the other.
    if (mode == LanMode::host) {
        TRY(session.write_frame("managed-host-permit", own, longest_permit_frame));
        return session.read_frame("managed-peer-permit", longest_permit_frame);
    }
    auto frame = TRY(session.read_frame("managed-host-permit", longest_permit_frame));
    TRY(session.write_frame("managed-peer-permit", own, longest_permit_frame));
    return frame;
}

Result<LanPermit, LanError> exchange_permits(ManagedLanEnrollment const& own, LanSession& session, LanMode mode)
{
    auto const text = json::write(PermitFrame { own.permit });
    auto const frame = TRY(exchange_frames(session, mode, bytes_of(text)));
    auto const document = TRY_OR(json::read<PermitFrame>(text_of(frame)), LanRefusal::malformed).permit;
    auto const& grant = own.grant;
    auto permit = own.storage->gates.verify_lan_permit(grant.channel, document);
    // The partner needs the opposite role, so two hosts or two peers don't admit each other.
    if (!permit || permit->role == role_of(mode) || !are_for_one_competition(permit->grant, grant))
        return fail(LanRefusal::unauthenticated);
    return std::move(*permit);
}

}

DrawAdmission admit_by_permit(ManagedLanEnrollment enrollment)
{
    // Shared ownership keeps the enrollment alive until the last callback is gone, including the
    // check that meet returns.
    auto const own = std::make_shared<ManagedLanEnrollment const>(std::move(enrollment));
    return {
        .hello = "trevalon.desktop-managed-draw-lan:1",
        .has_ended = [own] { return has_lan_enrollment_ended(*own); },
        .check = [own](LanMode mode) -> Result<> {
            if (own->role != role_of(mode))
                return fail(ErrorCode::managed_access_denied);
            TRY(check_lan_enrollment(*own));
            return {};
        },
        .meet = [own](LanSession& session, LanMode mode) -> Result<DrawAdmission::Check, LanError> {
            // Only the partner's end is kept, because check_lan_enrollment tests our own. If ours
            // is 1000 and the partner's 900, the check fails from 900 on.
            auto const end = TRY(exchange_permits(*own, session, mode)).grant.expires_at;
            return [own, end]() -> Result<> {
                if (TRY(check_lan_enrollment(*own)) >= end)
                    return fail(ErrorCode::managed_grant_expired);
                return {};
            };
        },
    };
}
