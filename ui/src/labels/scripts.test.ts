import { expect, test } from "vitest";
import cases from "../../../src/domain/scene_titles.json";
import { isOwnTitle } from "./scripts";

test("titles that say something are told from the program's here and in the backend", () => {
    for (const { title, is_own } of cases) expect(isOwnTitle(title), title).toBe(is_own);
});
