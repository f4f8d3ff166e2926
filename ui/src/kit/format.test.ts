import { expect, test } from "vitest";
import {
    formatDate,
    formatDatesIn,
    formatDay,
    formatDuration,
    formatLength,
    formatSize,
    formatTimecode,
    parseTimecode,
} from "./format";

test.each([
    [formatDuration(3_600_000_000_000), "01:00:00"],
    [formatDuration(61_500_000_000, { tenths: true }), "01:01,5"],
    [formatDuration(59_999_600_000), "01:00"],
    [formatDuration(5_000_000_000, { hours: true }), "00:00:05"],
    [formatDuration(-1), "00:00"],
    [formatTimecode(65_240_400_000), "01:05,240"],
    [formatTimecode(parseTimecode("1:2:3,5") ?? 0), "01:02:03,500"],
    [formatTimecode(parseTimecode("62.25") ?? 0), "01:02,250"],
    [String(parseTimecode("1:x")), "null"],
    [formatSize(1023), "1023 B"],
    [formatSize(1536), "1,5 KB"],
    [formatSize(150 * 1024), "150 KB"],
    [formatSize(3 * 1024 ** 5), "3072 TB"],
    [formatDate(""), "—"],
    [formatDate("ayer"), "—"],
    [formatDate("2026-03-01"), "1 mar 2026"],
    [formatDate("2026-03-01T09:05:00", { time: true }), "1 mar 2026, 09:05"],
    [formatDatesIn("el 2026-03-01, no 2026-03-010"), "el 1 mar 2026, no 2026-03-010"],
    [formatDay("2026-03-02"), "lun, 2 mar"],
    [formatDay("2026-03"), "2026-03"],
    [formatLength(59.6), "1 min"],
    [formatLength(125), "2 min 5 s"],
    [formatLength(119.6, { aligned: true }), "2 min 00 s"],
    [formatLength(0), "0 s"],
    [formatLength(Number.NaN, { aligned: true }), "—"],
])("%s", (shown, expected) => {
    expect(shown).toBe(expected);
});
