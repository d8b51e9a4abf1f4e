// The program names a computer of the office with its port, which nobody types or reads.
export const withoutPort = <Partner extends { address: string | null }>(partner: Partner): Partner => ({
    ...partner,
    address: partner.address && partner.address.replace(/:\d+$/, ''),
});

// The site itself, where somebody has copied the address of one of its pages. What https://known@other leads to isn't the site that
// people read there: it stays as it was typed, and the program refuses it.
export function siteOf(address: string): string {
    try {
        const { protocol, username, password, origin } = new URL(address);
        return protocol === 'https:' && !username && !password ? origin : address;
    } catch {
        return address;
    }
}
