import { type FormEvent, type ReactNode, useRef, useState } from "react";
import type { ProviderEntry, ProviderTestResult } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { useTests } from "../../features/ai/providers";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAiRequest } from "../../hooks/useAiRequest";
import { useKept } from "../../hooks/useKept";
import { Button } from "../../kit/Button";
import { Input } from "../../kit/Field";
import { takeFocus } from "../../kit/focus";
import { aiTiers } from "../../labels/ai";
import { labelOf } from "../../labels/codes";

const SHORTEST_KEY = 8;

type KeyFormProps = { provider: ProviderEntry["config"]; onDone: () => void };

function KeyForm({ provider: { id, label, base_url: address, has_key: hasKey }, onDone }: KeyFormProps) {
    const [key, setKey] = useState("");
    const save = useAction(async () => {
        await rpc("ai.key_set", { provider_id: id, key });
        notify.ok("Clave guardada", "Queda en el almacén de secretos del sistema; no se volverá a mostrar.");
        onDone();
    });
    const remove = useAction(async () => {
        await rpc("ai.key_delete", { provider_id: id });
        notify.ok("Clave eliminada");
        onDone();
    });
    function submit(event: FormEvent) {
        event.preventDefault();
        void save.run();
    }
    return (
        <form className="ajustes-key" onSubmit={submit}>
            <Input
                type="password"
                label={`Clave de ${label}`}
                hint={`Solo se envía a ${address}. Se guarda en el llavero del sistema operativo. No se muestra, no se exporta y no aparece en registros.`}
                autoComplete="off"
                spellCheck={false}
                ref={takeFocus}
                value={key}
                onChange={(event) => setKey(event.target.value)}
            />
            <div className="vm-row">
                <Button
                    type="submit"
                    variant="primary"
                    busy={save.busy}
                    disabled={key.trim().length < SHORTEST_KEY || remove.busy}
                >
                    Guardar clave
                </Button>
                {hasKey && (
                    <Button variant="danger" busy={remove.busy} disabled={save.busy} onClick={remove.run}>
                        Quitar clave
                    </Button>
                )}
            </div>
        </form>
    );
}

type Props = {
    provider: ProviderEntry;
    // What else can be done with it.
    children?: ReactNode;
};

// What makes a provider usable: its key, and a test of the connection.
export function ProviderAccess({ provider: { config, key_refused: isRefused }, children }: Props) {
    const { id, has_key: hasKey } = config;
    const [isKeyOpen, setIsKeyOpen] = useState(false);
    const [last, setLast] = useKept<ProviderTestResult | null>(`prueba ${id}`, null);
    const hasPassed = useTests((tests) => tests[id] === "passed") && !isRefused;
    const keyButton = useRef<HTMLButtonElement>(null);
    const test = useAiRequest(
        `prueba ${id}`,
        () => rpc("ai.test_prepare", { provider_id: id }),
        async (token) => {
            const tell = (result: "passed" | "failed") => useTests.setState({ [id]: result });
            try {
                const result = await rpc("ai.test_run", { token });
                tell("passed");
                return result;
            } catch (failure) {
                tell("failed");
                throw failure;
            }
        },
        { quiet: true },
    );
    async function tryConnection() {
        const result = await test.run();
        if (!result) return;
        setLast(result);
        notify.ok(
            "Conexión correcta",
            `${config.label} (${labelOf(aiTiers, result.model)}) respondió en ${result.latency_ms} ms.`,
        );
    }
    // Another key stands there, or none, and nobody has tried it.
    function closeKey() {
        useTests.setState({ [id]: undefined });
        setLast(null);
        test.forgetFailure();
        setIsKeyOpen(false);
        keyButton.current?.focus();
    }
    return (
        <div className="ajustes-access">
            {last && hasPassed && (
                <p className="ajustes-note">
                    Última prueba: «{last.reply}» · {labelOf(aiTiers, last.model)}, {last.input_tokens} +{" "}
                    {last.output_tokens} tokens · {last.latency_ms} ms
                </p>
            )}
            <div className="vm-row">
                <Button
                    ref={keyButton}
                    icon="lock"
                    aria-expanded={isKeyOpen}
                    onClick={() => setIsKeyOpen(!isKeyOpen)}
                >
                    {hasKey ? "Cambiar clave" : "Añadir clave"}
                </Button>
                <Button busy={test.busy} disabled={!hasKey} onClick={tryConnection}>
                    Probar conexión
                </Button>
                {children}
            </div>
            {isKeyOpen && <KeyForm provider={config} onDone={closeKey} />}
        </div>
    );
}
