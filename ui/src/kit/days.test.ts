import { expect, test } from "vitest";
import { readDay } from "./days";
import { formatDate, formatDay } from "./format";

const year = new Date().getFullYear();

test.each([
    ["5/4/26", "2026-04-05"],
    ["05-04-2026", "2026-04-05"],
    ["5.4.2026", "2026-04-05"],
    ["2026-04-05", "2026-04-05"],
    ["2026/4/5", "2026-04-05"],
    [formatDate("2026-09-05"), "2026-09-05"],
    [formatDate("2026-04-05T09:05:00", { time: true }), "2026-04-05"],
    [formatDay(`${year}-03-02`), `${year}-03-02`],
    ["5 de abril de 2026", "2026-04-05"],
    ["5 Abril", `${year}-04-05`],
    ["5/4", `${year}-04-05`],
    ["31/2/2026", null],
    ["2026-13-01", null],
    ["5 de abrigo", null],
    ["quince", null],
    ["12.500", null],
    ["", null],
])("%s is the day %s", (text, day) => {
    expect(readDay(text)).toBe(day);
});
