// The program names a computer of the office with its port, which nobody types or reads.
export const withoutPort = <Partner extends { address: string | null }>(partner: Partner): Partner => ({
    ...partner,
    address: partner.address && partner.address.replace(/:\d+$/, ''),
});
