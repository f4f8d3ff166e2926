import { expect, test, vi } from "vitest";
import type { PendingAiRequest } from "../api/contracts";
import { askForConsent, useOpenAiRequest } from "./aiConsent";

vi.mock("../api/rpc", () => ({ rpc: async () => [] }));

const pending = (token: string) =>
    ({ token, preview: { sendable: true, covered_by_consent_id: null } }) as PendingAiRequest;
const shown = () => useOpenAiRequest.getState().request;

test("one text is asked about at a time, and any other gets a no", async () => {
    const stop = new AbortController();
    const first = askForConsent(pending("a"), {}, stop.signal);
    const second = askForConsent(pending("b"), {}, stop.signal);
    expect(await second).toBe(false);
    expect(shown()?.pending.token).toBe("a");
    shown()?.answer(true);
    expect(await first).toBe(true);
    expect(shown()).toBeNull();

    const third = askForConsent(pending("c"), {}, stop.signal);
    await vi.waitFor(() => expect(shown()?.pending.token).toBe("c"));
    stop.abort();
    expect(await third).toBe(false);
    expect(shown()).toBeNull();
});
