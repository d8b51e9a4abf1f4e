// The program names a computer of the office with its port, which nobody types or reads.
export const withoutPort = <Partner extends { address: string | null }>(partner: Partner): Partner => ({
    ...partner,
    address: partner.address && partner.address.replace(/:\d+$/, ''),
});

// The site itself, where somebody has copied the address of one of its pages.
export function siteOf(address: string): string {
    try {
        const { protocol, origin } = new URL(address);
        return protocol === 'https:' ? origin : address;
    } catch {
        return address;
    }
}
