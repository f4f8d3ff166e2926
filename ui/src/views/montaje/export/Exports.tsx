import { useEffect, useState } from "react";
import type {
    AspectPreset,
    BatchRejection,
    ContentPiece,
    ExportClearance,
    RecordingSession,
    Remedy,
    SessionOverview,
} from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { Behind } from "../../../features/behind/Behind";
import { ShowFile } from "../../../features/files/ShowFile";
import { Clearance, mayBeFinal } from "../../../features/review/Clearance";
import { isActive } from "../../../hooks/jobs";
import { useShell } from "../../../hooks/program";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethods } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { Empty } from "../../../kit/Page";
import { catchUp } from "../editing/catchUp";
import { editablePieces } from "../pieces";
import { ExportList } from "./ExportList";
import { type Batch, requestExports, usualFiles, type Wanted } from "./request";
import { toggled, Wishes } from "./Wishes";
import "./exports.css";

type Wishing = Pick<Wanted, "files" | "batchName"> & {
    pieces: string[];
    // Until somebody chooses others, a piece goes out as it was made.
    aspects: Record<string, AspectPreset[]>;
};

type Props = {
    overview: SessionOverview;
    // The piece whose review and exports are shown; without one, the first.
    pieceId: string | null;
    onPiece: (id: string) => void;
    // Stores what is being edited, so that nobody gets an older video than the one on the screen.
    saveList: () => Promise<void>;
};

function Rejected({ entries }: { entries: BatchRejection[] }) {
    const mend = useAction(({ method, id }: Remedy) => rpc(method as "media.edl_add_card", { id }));
    return (
        <Notice
            tone="warn"
            title="Algunas piezas del lote no se pueden exportar"
            body={
                <ul className="clearance-reasons">
                    {entries.map(({ title, reason, remedy }, index) => (
                        // biome-ignore lint/suspicious/noArrayIndexKey: one piece may be refused twice.
                        <li key={index}>
                            «{title}»: {reason}{" "}
                            {remedy && (
                                <Button size="sm" busy={mend.busy} onClick={() => mend.run(remedy)}>
                                    {remedy.label}
                                </Button>
                            )}
                        </li>
                    ))}
                </ul>
            }
        />
    );
}

// Where several films will lie, and how far they are.
function Started({ batch: { jobs: ids, folders } }: { batch: Batch }) {
    const jobs = useShell(({ jobs }) => jobs);
    const known = ids.flatMap((id) => jobs[id] ?? []);
    const left = known.filter(isActive).length;
    const done = known.filter(({ state }) => state === "SUCCEEDED").length;
    const films = count(ids.length, "vídeo", "vídeos");
    const title =
        left > 0
            ? `Lote en marcha: ${done} de ${films}`
            : done === ids.length
              ? `Lote terminado: ${films}`
              : `El lote ha terminado con ${done} de ${films}`;
    return (
        <Notice
            tone={left > 0 ? "info" : done === ids.length ? "ok" : "warn"}
            role="status"
            title={title}
            body={folders.map((folder) => (
                <p key={folder} className="vm-row">
                    <span className="mono">{folder}</span>
                    <ShowFile path={`${folder}/lote.json`} />
                </p>
            ))}
        />
    );
}

function Opened({
    pieces,
    current,
    onPiece,
    saveList,
    session,
}: Omit<Props, "overview" | "pieceId"> & {
    session: RecordingSession;
    pieces: ContentPiece[];
    current: ContentPiece;
}) {
    // Found again after the review, to which the view leads. For another piece it begins anew.
    const [first] = useState(current.id);
    const [wishes, setWishes] = useKept<Wishing>(`exportar ${first}`, {
        pieces: [first],
        aspects: {},
        files: usualFiles,
        batchName: "",
    });
    const ticked = wishes.pieces.flatMap((id) => pieces.find((piece) => piece.id === id) ?? []);
    const asked = ticked.map(({ id }) => ({ piece_id: id }));
    const lists = useMethods("media.edl_for_piece", asked, { changes: ["edl", "piece"] });
    const clearances = useMethods("media.export_clearance", asked, {
        changes: ["piece", "edl", "review_event", "claim", "privacy_finding"],
    });
    const wanted: Wanted = {
        items: ticked.map(({ id }, index) => {
            const own = lists[index]?.data?.aspect;
            return { piece: id, aspects: wishes.aspects[id] ?? (own ? [own] : []) };
        }),
        files: wishes.files,
        batchName: wishes.batchName,
    };
    const [rejected, setRejected] = useState<BatchRejection[]>([]);
    const [batch, setBatch] = useKept<Batch | null>(`lote ${session.id}`, null);
    // What stood in the way may be gone, and other pieces have nothing to do with it.
    const inTheWay = JSON.stringify([asked, clearances.map(({ data }) => data)]);
    // biome-ignore lint/correctness/useExhaustiveDependencies: they say when that may be
    useEffect(() => setRejected([]), [inTheWay]);
    async function start(isFinal: boolean) {
        setRejected([]);
        await saveList();
        const started = await requestExports(wanted, isFinal);
        setRejected(started.rejected);
        setBatch(started.batch);
    }
    const draft = useAction(() => start(false));
    const final = useAction(() => start(true));

    const isIdle = !draft.busy && !final.busy;
    const canStart = isIdle && wanted.items.some(({ aspects }) => aspects.length > 0);
    // Whatever is refused stops none of the others, and is named.
    const mayLeave = (isAllowed: (clearance: ExportClearance) => boolean) =>
        clearances.some(({ data }) => data && isAllowed(data));
    return (
        <div className="export">
            <div className="vm-stack">
                <Wishes
                    pieces={pieces}
                    current={current}
                    reviewStatus={
                        new Map(
                            ticked.flatMap(({ id }, index) => {
                                const status = clearances[index]?.data?.review_status;
                                return status ? [[id, status] as const] : [];
                            }),
                        )
                    }
                    wanted={wanted}
                    session={session}
                    onTick={(piece, isChosen) =>
                        setWishes((before) => ({
                            ...before,
                            pieces: toggled(before.pieces, piece, isChosen),
                        }))
                    }
                    onAspects={(piece, aspects) =>
                        setWishes((before) => ({
                            ...before,
                            aspects: { ...before.aspects, [piece]: aspects },
                        }))
                    }
                    onChange={(change) => setWishes((before) => ({ ...before, ...change }))}
                    onPiece={onPiece}
                />
                <Behind session={session.id} pieces={ticked.map(({ id }) => id)} catchUp={catchUp} />
                {ticked.map(({ id, title }, index) => {
                    const { data, error } = clearances[index] ?? {};
                    return (
                        (data || error) && (
                            <section key={id} aria-label={title} className="vm-stack">
                                {ticked.length > 1 && <h3>«{title}»</h3>}
                                {data && <Clearance clearance={data} piece={id} />}
                                {error && <Notice title={error.message} recovery={error.recovery} />}
                            </section>
                        )
                    );
                })}
                {rejected.length > 0 && <Rejected entries={rejected} />}
                <div className="vm-row export-actions">
                    <Button
                        icon="download"
                        busy={draft.busy}
                        disabled={!canStart || !mayLeave(({ blocking }) => blocking.length === 0)}
                        onClick={() => draft.run()}
                    >
                        Exportar borrador de trabajo
                    </Button>
                    <Button
                        variant="primary"
                        icon="download"
                        busy={final.busy}
                        disabled={!canStart || !mayLeave(mayBeFinal)}
                        onClick={() => final.run()}
                    >
                        Exportar versión final
                    </Button>
                </div>
            </div>
            <ExportList session={session} piece={current}>
                {batch && <Started batch={batch} />}
            </ExportList>
        </div>
    );
}

// Chooses pieces and formats of a recording and follows what becomes of them.
export function Exports({ overview, pieceId, onPiece, saveList }: Props) {
    const pieces = editablePieces(overview.pieces);
    const current = pieces.find(({ id }) => id === pieceId) ?? pieces[0];
    if (!current)
        return (
            <Empty
                icon="download"
                title="No hay piezas que exportar"
                body="Crea una pieza desde «Propuestas de clip» y revísala en el editor. Aquí podrás exportarla en uno o varios formatos, con subtítulos y texto acompañante."
            />
        );
    return <Opened session={overview.session} {...{ pieces, current, onPiece, saveList }} />;
}
