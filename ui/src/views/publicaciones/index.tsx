import { useEffect, useRef, useState } from "react";
import { Link } from "react-router";
import type { PublicationCreateArgs, PublicationOriginKind } from "../../api/contracts";
import { RpcError, rpc, toRpcError } from "../../api/rpc";
import { findCloud, useProviderState, useProviders } from "../../features/ai/providers";
import { ProjectField, useProjectChoice } from "../../features/projects/ProjectField";
import { AddSource } from "../../features/sources/adding/AddSource";
import { useCommands } from "../../hooks/commands";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useAddress } from "../../hooks/useAddress";
import { Button } from "../../kit/Button";
import { Notice } from "../../kit/Notice";
import { Page } from "../../kit/Page";
import { Spinner } from "../../kit/Progress";
import { addresses } from "../../labels/addresses";
import { aiTiers } from "../../labels/ai";
import { labelOf } from "../../labels/codes";
import { type PublicationKind, posts, publicationKinds } from "../../labels/publications";
import { listCommands } from "./commands";
import { Start } from "./dialogs/Start";
import { Editor } from "./editor/Editor";
import { useAiStatus } from "./editor/useAiHelp";
import { List } from "./list/List";
import { NewBar } from "./list/NewBar";
import "./publicaciones.css";

const kindWords: Record<string, PublicationKind> = {
    ...Object.fromEntries(posts.map(({ network, kind }) => [network, kind])),
    post: "POST_LINKEDIN",
    hilo: "THREAD",
    thread: "THREAD",
    newsletter: "NEWSLETTER",
    carrusel: "CAROUSEL",
    carousel: "CAROUSEL",
    resumen: "RESEARCH_SUMMARY",
    texto_video: "VIDEO_CAPTION",
    video: "VIDEO_CAPTION",
};

function kindOf(word: string) {
    const plain = word.trim().toLowerCase().replaceAll("-", "_");
    const name = plain.toUpperCase();
    return kindWords[plain] ?? (name in publicationKinds ? (name as PublicationKind) : null);
}

// In this order the first one counts.
const origins = [
    ["fuente", "SOURCE"],
    ["idea", "IDEA"],
    ["guion", "SCRIPT"],
    ["transcripcion", "TRANSCRIPT"],
] as const;

const nothingAsked = {
    nueva: null,
    fuente: null,
    idea: null,
    guion: null,
    transcripcion: null,
    proyecto: null,
};

function create(kind: PublicationKind, from: Partial<PublicationCreateArgs> = {}) {
    return rpc("editorial.publication_create", { kind, brief: "", ...from });
}

// Makes what a link asks for, once, however often the view is drawn meanwhile.
function useAskedPublication() {
    const address = useAddress("publicaciones");
    const word = address.get("pieza") ? null : address.get("nueva");
    const handled = useRef<string | null>(null);
    useEffect(() => {
        const asked = window.location.search;
        if (!word) handled.current = null;
        if (!word || handled.current === asked) return;
        handled.current = asked;
        const kind = kindOf(word);
        const origin = origins.find(([key]) => address.get(key));
        const begin = async () => {
            if (!kind)
                throw new RpcError({
                    code: "INVALID_INPUT",
                    message: `«${word}» no es un tipo de publicación.`,
                    recovery: "Elige el tipo de pieza en la lista.",
                    retryable: false,
                });
            const from = origin && { origin_kind: origin[1], origin_id: address.get(origin[0]) };
            const { piece } = await create(kind, { project_id: address.get("proyecto"), ...from });
            address.put({ ...nothingAsked, pieza: piece.id }, { replace: true });
        };
        begin().catch((failure) => {
            notify.error(failure);
            address.put(nothingAsked, { replace: true });
        });
    });
    return word !== null;
}

// Whether an AI can help, and with which.
function AiLine() {
    const status = useAiStatus();
    const task = status?.tasks.find(({ available }) => available);
    const providers = useProviders().data ?? [];
    // Here as everywhere: a key that nobody has tried connects nothing yet.
    const cloudLine = `Vellamor Cloud: ${useProviderState(findCloud(providers)).label.toLowerCase()}`;
    const provider = providers.find(({ config }) => config.label === task?.provider_label);
    const providerLine = `${provider?.config.label ?? "IA"}: ${useProviderState(provider).label.toLowerCase()}`;
    if (!status) return <p className="pub-status" />;
    const state = task
        ? `${providerLine}${task.model ? ` (${labelOf(aiTiers, task.model)})` : ""}.`
        : status.offline
          ? "Sin conexión: plantillas y reglas."
          : `${cloudLine}. Trabajas con plantillas y reglas.`;
    return (
        <p className="pub-status muted">
            {state} {status.note}{" "}
            {!status.available && !status.offline && (
                <Link to={addresses.settings("cloud")}>Conectar Vellamor Cloud en Ajustes</Link>
            )}
        </p>
    );
}

function Overview({ onOpen }: { onOpen: (id: string) => void }) {
    const [isStarting, setIsStarting] = useState(false);
    // What is to begin with a source that is still looked for.
    const [sought, setSought] = useState<PublicationKind | null>(null);
    const project = useProjectChoice("publicación");
    const begin = useAction(
        async (kind: PublicationKind, origin?: PublicationOriginKind, id?: string) => {
            // What begins with a text of one's own is filed with that, unless a project is chosen.
            const from = { project_id: project.own, ...(origin && { origin_kind: origin, origin_id: id }) };
            const { piece } = await create(kind, from).finally(() => setIsStarting(false));
            onOpen(piece.id);
        },
        { quiet: true },
    );
    const actions = useCommands(listCommands, { start: () => setIsStarting(true) });
    const failure = begin.error && toRpcError(begin.error);
    return (
        <Page
            flush
            title="Publicaciones"
            description="Escribe, revisa y exporta piezas de texto. Nada se publica desde aquí: tú copias o exportas el resultado."
            actions={<Button onClick={() => void actions.start.run()}>Partir de…</Button>}
        >
            <div className="pub-overview">
                {failure && <Notice tone="warn" title={failure.message} recovery={failure.recovery} />}
                <NewBar busy={begin.busy} onCreate={(kind) => begin.run(kind)}>
                    <ProjectField {...project.field} />
                </NewBar>
                <AiLine />
                <List onOpen={onOpen} />
            </div>
            {isStarting && (
                <Start
                    busy={begin.busy}
                    onCreate={begin.run}
                    onSearch={(kind) => {
                        setIsStarting(false);
                        setSought(kind);
                    }}
                    onClose={() => setIsStarting(false)}
                />
            )}
            {sought && (
                <AddSource
                    tab="buscar"
                    onPick={({ id }) => begin.run(sought, "SOURCE", id)}
                    onClose={() => setSought(null)}
                />
            )}
        </Page>
    );
}

export default function Publicaciones() {
    const address = useAddress("publicaciones");
    const id = address.get("pieza");
    const isCreating = useAskedPublication();
    const open = (piece: string | null) => address.put({ pieza: piece });
    if (isCreating) return <Spinner label="Creando la publicación…" />;
    if (id) return <Editor key={id} id={id} onOpen={open} onBack={() => open(null)} />;
    return <Overview onOpen={open} />;
}
