import { expect, test } from "vitest";
import { choose, type Queue, toggle } from "./queue";

const queue = (ids: string, active: string | null, hasBeenRead = false): Queue => ({
    ids: [...ids],
    active,
    hasBeenRead,
});
const shown = ({ ids, active }: Queue) => `${ids.join("")} ${active}`;

test("what somebody chooses is read now, unless another is being recorded", () => {
    expect(shown(choose(queue("ab", "a"), "c", false))).toBe("cab c");
    expect(shown(choose(queue("ab", "a"), "b", false))).toBe("ab b");
    expect(shown(choose(queue("ab", "a"), "c", true))).toBe("acb a");
    expect(shown(choose(queue("", null), "c", true))).toBe("c c");
});

test("a queue is read from its first script on, and after a take from the one that is added", () => {
    expect(shown(toggle(queue("a", "a"), "b", false))).toBe("ab a");
    expect(shown(toggle(queue("a", "a", true), "b", false))).toBe("ab b");
    expect(shown(toggle(queue("a", "a", true), "b", true))).toBe("ab a");
    expect(shown(toggle(queue("ab", "a"), "a", false))).toBe("b null");
});
