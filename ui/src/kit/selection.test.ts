import { expect, test } from "vitest";
import { choose, nothing, type Selection } from "./selection";

const order = ["a", "b", "c", "d"];
const shown = ({ ids, active }: Selection) => `${[...ids].join("")} ${active}`;

test("Ctrl adds and removes, and Shift reaches from where the last choice began", () => {
    let selection = choose(nothing, order, "b", {});
    selection = choose(selection, order, "d", { range: true });
    expect(shown(selection)).toBe("bcd d");
    selection = choose(selection, order, "a", { range: true });
    expect(shown(selection)).toBe("ab a");
    selection = choose(selection, order, "b", { toggle: true });
    expect(shown(selection)).toBe("a b");
    expect(shown(choose(selection, order, "c", {}))).toBe("c c");
    // What is no longer listed can't be an end.
    expect(shown(choose(selection, ["a", "c"], "c", { range: true }))).toBe("c c");
});
