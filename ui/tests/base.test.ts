import { expect, test } from 'vitest';
import { siteOf } from '../src/base/addresses';
import { parseCount, parseDecimal } from '../src/base/decimals';
import { dayFormatter, hoursToSeconds, instantFormatter, learnTimeZone } from '../src/base/times';

test('a typed decimal becomes one with three places', () => {
    const typed = ['7,5', ' 10 ', '7.', '007,25', '000'];
    expect(typed.map(parseDecimal)).toEqual(['7.500', '10.000', '7.000', '7.250', '0.000']);
    for (const wrong of ['', ',5', '7,1234', '-1', '1 0', '1234567890', '7,5,0'])
        expect(parseDecimal(wrong)).toBeNull();
});

test('a count has 32 bits', () => {
    expect(['03', '4294967295', '4294967296', '1,0', ''].map(parseCount)).toEqual([3, 4294967295, null, null, null]);
});

test('instants show in the given zone, or not at all', () => {
    const show = (zone: string, instant: string) => instantFormatter(zone, hoursToSeconds)(instant);
    expect(show('Asia/Vladivostok', '2026-05-30T14:00:00Z')).toBe('00:00:00');
    expect(show('Europe/Moscow', 'soon')).toBeNull();
    expect(show('Nowhere/Here', '2026-05-30T14:00:00Z')).toBeNull();
});

test('what the program knows of a zone goes before what the engine knows', () => {
    learnTimeZone('Asia/Vladivostok', [
        [0, 36000],
        [1780149600, 19800], // 2026-05-30T14:00:00Z
    ]);
    const show = instantFormatter('Asia/Vladivostok', hoursToSeconds);
    expect(show('2026-05-30T13:59:59Z')).toBe('23:59:59');
    expect(show('2026-05-30T14:00:00Z')).toBe('19:30:00');
    expect(show('soon')).toBeNull();
    expect(dayFormatter('Asia/Vladivostok')('2026-05-30T14:00:00Z')).toBe('30.05.2026');
    expect(dayFormatter('Asia/Vladivostok')('0001-01-01T00:00:00Z')).toBe('01.01.0001');
});

test('the page of a site leads to the site that people read, and what hides another stays for the program to refuse', () => {
    const site = 'https://known.example';
    for (const rest of ['', '/', '/@club?tab=1', '?to=@other.example', '#@other.example', ':443/7'])
        expect(siteOf(site + rest)).toBe(site);
    for (const trap of ['known.example@other.example/', 'known.example:443@other.example/7', ':443@other.example'])
        expect(siteOf(`https://${trap}`)).toBe(`https://${trap}`);
});
