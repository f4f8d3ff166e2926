import { expect, test } from "vitest";
import cases from "../../../src/media/format_cases.json";
import { formats } from "./formats";

test("pieces have the formats that the backend makes", () => {
    const known = Object.entries(formats).map(([aspect, { label, width, height }]) => ({
        aspect,
        ratio: label.split(" ")[0],
        width,
        height,
    }));
    expect(known).toEqual(cases);
});
