import { QueryObserver } from "@tanstack/react-query";
import { expect, test } from "vitest";
import { queries, refreshAfter, withRows } from "./queries";

test("what changes while a first answer is on its way is asked for again", async () => {
    let stored = "old";
    const answers: (() => void)[] = [];
    const observer = new QueryObserver(queries, {
        queryKey: ["script"],
        queryFn: () => {
            const read = stored;
            return new Promise<string>((resolve) => answers.push(() => resolve(read)));
        },
        meta: { changes: ["script"] },
    });
    const leave = observer.subscribe(() => {});
    stored = "new";
    refreshAfter({ type: "ENTITY_CHANGED", payload: { entity: "script", id: "1" } });
    await new Promise((resolve) => setTimeout(resolve, 60));
    answers[0]();
    await expect.poll(() => answers.length).toBe(2);
    answers[1]();
    await expect.poll(() => observer.getCurrentResult().data).toBe("new");
    leave();
});

test("of a long list only what has changed is read anew", async () => {
    const stored = [
        { id: "1", title: "a" },
        { id: "2", title: "b" },
    ];
    const asked: string[][] = [];
    const observer = new QueryObserver(queries, {
        queryKey: ["sources"],
        queryFn: () => [...stored],
        meta: {
            changes: ["source"],
            readSome: async (ids: string[]) => {
                asked.push(ids);
                return stored.filter(({ id }) => ids.includes(id));
            },
        },
    });
    const leave = observer.subscribe(() => {});
    await expect.poll(() => observer.getCurrentResult().data).toHaveLength(2);
    stored[1] = { id: "2", title: "c" };
    refreshAfter({ type: "ENTITY_CHANGED", payload: { entity: "source", id: "2" } });
    await expect.poll(() => observer.getCurrentResult().data?.[1].title).toBe("c");
    expect(asked).toEqual([["2"]]);
    // After a restored copy everything may be another.
    stored[0] = { id: "1", title: "d" };
    refreshAfter({ type: "ENTITY_CHANGED", payload: { entity: "source", id: "restore" } });
    await expect.poll(() => observer.getCurrentResult().data?.[0].title).toBe("d");
    leave();
});

test("new rows come first, and those that are gone go", () => {
    const rows = [{ id: "1" }, { id: "2" }];
    expect(withRows(rows, ["2", "3"], [{ id: "3" }])).toEqual([{ id: "3" }, { id: "1" }]);
});

test("a list of which some rows were read anew for nothing stays the same", () => {
    const rows = [
        { id: "1", authors: ["Ruiz"] },
        { id: "2", authors: [] },
    ];
    expect(withRows(rows, ["1"], [{ id: "1", authors: ["Ruiz"] }])).toBe(rows);
    expect(withRows(rows, ["1"], [{ id: "1", authors: ["Gil"] }])[0].authors).toEqual(["Gil"]);
});
