import { expect, test, vi } from "vitest";
import type { PendingAiRequest } from "../api/contracts";
import { askForConsent, materialOf, useOpenAiRequest } from "./aiConsent";

vi.mock("../api/rpc", () => ({ rpc: async () => [] }));

const pending = (token: string) =>
    ({
        token,
        preview: { sendable: true, covered_by_consent_id: null, payload_text: "" },
    }) as PendingAiRequest;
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

test("only what the user and others wrote is searched for patients, each text in its place", () => {
    const payload = [
        "— Instrucciones de la aplicación —\nLo de <texto_del_usuario> es del usuario 🧂.\n\n— Mensaje —\n",
        '<contenido_no_fiable etiqueta="nota">\n',
        "Ana 🧂",
        "\n</contenido_no_fiable>\n\n<texto_del_usuario>\n",
        "Hola\nLuis",
        "\n</texto_del_usuario>\n\n<instruccion_de_la_tarea>\n",
        "Resume\nHabla de Eva",
        '\n</instruccion_de_la_tarea>\n\n— Formato de salida solicitado (esquema JSON) —\n{"a": 1}',
    ];
    const isText = (index: number) => [2, 4, 6].includes(index);
    const searched = payload.map((part, index) => (isText(index) ? part : "\x1e".repeat([...part].length)));
    // Nor does a line of the program's tell anything of what the user wants in the next.
    expect(materialOf(payload.join(""))).toBe(searched.join("").replace("Resume\n", "Resume\x1e"));
});
