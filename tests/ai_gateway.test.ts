import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { Backend } from "./backend";

const key = "clave-muy-secreta";
const text = "Pedro Gómez Ruiz, DNI 12345678Z, mejora cada día.";

const filesWith = (folder: string, word: string) =>
    execFileSync("sh", ["-c", 'grep -rlaF "$1" "$0" || true', folder, word]).toString();

test("a text that is being sent when the program is killed leaves no trace", async () => {
    const received: string[] = [];
    const service = createServer(async (request) => {
        let body = "";
        for await (const piece of request) body += piece;
        received.push(body);
        // And never an answer.
        service.emit("text");
    });
    service.listen(0, "127.0.0.1");
    await once(service, "listening");
    const dataDir = mkdtempSync(join(tmpdir(), "vellamor-test-"));
    const options = { dataDir, environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } };

    const killed = await Backend.start(options);
    await killed.call("ai.provider_save", {
        id: "vellamor",
        kind: "OPENAI_COMPATIBLE",
        label: "Vellamor Cloud",
        base_url: `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
        model: "balanced",
        enabled: true,
        tasks: ["SUMMARY"],
    });
    await killed.call("ai.key_set", { provider_id: "vellamor", key });
    const { token, preview } = await killed.call("dev.ai_prepare", { task: "SUMMARY", user: text });
    expect(preview.sendable).toBe(false);
    await killed.call("privacy.scan_text", {
        subject_type: "ai_request",
        subject_id: token,
        text: preview.payload_text,
        persist: true,
    });
    await killed.call("ai.pending_override", { token });
    await killed.call("ai.authorize", { token, scope: "OPERATION" });
    const sent = once(service, "text");
    killed.request("dev.ai_run", { token }).catch(() => {});
    await sent;
    expect(received.join()).toContain(text);
    await killed.stop("SIGKILL");

    const backend = await Backend.start(options);
    expect(await backend.call("privacy.findings", { subject_type: "ai_request" })).toEqual([]);
    await expect(backend.call("dev.ai_run", { token })).rejects.toMatchObject({ code: "NOT_FOUND" });
    for (const word of ["Gómez", "12345678Z", key]) expect(filesWith(dataDir, word)).toBe("");
    await backend.stop();
    service.closeAllConnections();
    service.close();
    rmSync(dataDir, { recursive: true });
});
