import type { ReactNode } from "react";
import type { ContentPiece, ExportJob, RecordingSession } from "../../../api/contracts";
import { isActive } from "../../../hooks/jobs";
import { useShell } from "../../../hooks/program";
import { useMethod } from "../../../hooks/useMethod";
import { Loaded } from "../../../kit/Loaded";
import { EditFindings } from "./EditFindings";
import { ExportCard, WaitingCard } from "./ExportCard";
import { ExportReview } from "./ExportReview";
import { waitingExports } from "./exportState";

type Props = { session: RecordingSession; piece: ContentPiece; children: ReactNode };

// What has become of the piece's exports, the newest first, below what was begun last.
export function ExportList({ session, piece, children }: Props) {
    const records = useMethod("store.exports", { key: "piece_id", value: piece.id }, { changes: ["export"] });
    const list = useMethod("media.edl_for_piece", { piece_id: piece.id }, { changes: ["edl", "piece"] });
    const review = useMethod(
        "privacy.export_review",
        { piece_id: piece.id },
        { changes: ["privacy_finding", "export"] },
    );
    const filmOf = ({ id }: ExportJob) => review.data?.films.find(({ export_id }) => export_id === id);
    const isSearched = ({ output_file }: ExportJob) =>
        review.data?.unread.some(({ file, job }) => file === output_file && job && isActive(job));
    const jobs = useShell((state) => state.jobs);
    return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus the keys would not scroll it
        <section className="export-list" aria-labelledby="exportaciones-titulo" tabIndex={0}>
            {children}
            <h2 id="exportaciones-titulo">Exportaciones de «{piece.title}»</h2>
            {list.data && <EditFindings piece={piece} list={list.data} />}
            {piece.edl_id && <ExportReview session={session} pieceId={piece.id} edlId={piece.edl_id} />}
            <Loaded from={records} label="Buscando exportaciones…">
                {(stored) => {
                    const waiting = waitingExports(jobs, piece.edl_id, stored);
                    if (stored.length + waiting.length === 0)
                        return (
                            <p className="muted">
                                Todavía no se ha exportado esta pieza. Cada vídeo se comprueba (que se vea y
                                se oiga entero, y a la vez) antes de darse por bueno.
                            </p>
                        );
                    return (
                        <div className="vm-stack">
                            {waiting.map((job) => (
                                <WaitingCard key={job.id} job={job} />
                            ))}
                            {[...stored]
                                .sort((one, other) => (one.created_at < other.created_at ? 1 : -1))
                                .map((record) => (
                                    <ExportCard
                                        key={record.id}
                                        record={record}
                                        film={filmOf(record)}
                                        isSearched={isSearched(record)}
                                    />
                                ))}
                        </div>
                    );
                }}
            </Loaded>
        </section>
    );
}
