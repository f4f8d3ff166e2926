import { useEffect, useState } from "react";
import type {
    AspectPreset,
    BatchRejection,
    ContentPiece,
    RecordingSession,
    Remedy,
    SessionOverview,
} from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { Clearance, mayBeFinal } from "../../../features/review/Clearance";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Notice } from "../../../kit/Notice";
import { Empty } from "../../../kit/Page";
import { editablePieces } from "../pieces";
import { ExportList } from "./ExportList";
import { requestExports, usualFiles, type Wanted } from "./request";
import { Wishes } from "./Wishes";
import "./exports.css";

type Wishing = Omit<Wanted, "aspects"> & { aspects: AspectPreset[] | null };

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
        aspects: null,
        files: usualFiles,
        batchName: "",
    });
    // Until somebody chooses others, the piece goes out as it was made.
    const list = useMethod("media.edl_for_piece", { piece_id: current.id }, { changes: ["edl", "piece"] });
    const wanted: Wanted = {
        ...wishes,
        pieces: wishes.pieces.filter((id) => pieces.some((piece) => piece.id === id)),
        aspects: wishes.aspects ?? (list.data ? [list.data.aspect] : []),
    };
    const [rejected, setRejected] = useState<BatchRejection[]>([]);
    const clearance = useMethod(
        "media.export_clearance",
        { piece_id: current.id },
        { changes: ["piece", "edl", "review_event", "claim", "privacy_finding"] },
    );
    // What stood in the way may be gone, and another piece has nothing to do with it.
    const inTheWay = JSON.stringify(clearance.data);
    // biome-ignore lint/correctness/useExhaustiveDependencies: they say when that may be
    useEffect(() => setRejected([]), [current.id, inTheWay]);
    async function start(isFinal: boolean) {
        setRejected([]);
        await saveList();
        setRejected(await requestExports(wanted, isFinal));
    }
    const draft = useAction(() => start(false));
    const final = useAction(() => start(true));

    const isIdle = !draft.busy && !final.busy;
    const canStart = isIdle && wanted.pieces.length * wanted.aspects.length > 0;
    const isBlocked = Boolean(clearance.data?.blocking.length);
    return (
        <div className="export">
            <div className="vm-stack">
                <Wishes
                    pieces={pieces}
                    current={current}
                    reviewStatus={clearance.data?.review_status ?? current.review_status}
                    wanted={wanted}
                    session={session}
                    onChange={(change) => setWishes((before) => ({ ...before, ...change }))}
                    onPiece={onPiece}
                />
                {clearance.data && <Clearance clearance={clearance.data} piece={current.id} />}
                {clearance.error && (
                    <Notice title={clearance.error.message} recovery={clearance.error.recovery} />
                )}
                {rejected.length > 0 && <Rejected entries={rejected} />}
                <div className="vm-row export-actions">
                    <Button
                        icon="download"
                        busy={draft.busy}
                        disabled={!canStart || isBlocked}
                        onClick={() => draft.run()}
                    >
                        Exportar borrador de trabajo
                    </Button>
                    <Button
                        variant="primary"
                        icon="download"
                        busy={final.busy}
                        disabled={!canStart || !clearance.data || !mayBeFinal(clearance.data)}
                        onClick={() => final.run()}
                    >
                        Exportar versión final
                    </Button>
                </div>
            </div>
            <ExportList session={session} piece={current} />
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
