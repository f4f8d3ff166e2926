import { QueryObserver } from "@tanstack/react-query";
import { expect, test } from "vitest";
import { queries, refreshAfter } from "./queries";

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
