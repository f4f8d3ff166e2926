import { type ReactNode, useState } from "react";
import type { ContentPiece, SessionOverview } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";
import { Button } from "../../kit/Button";
import { Loaded } from "../../kit/Loaded";
import { Empty } from "../../kit/Page";
import { CreatePiece, type NewPiece, wholeRecording } from "./CreatePiece";
import { Gone, PieceLookup } from "./Gone";
import { clipOf, editablePieces } from "./pieces";
import { useShown } from "./useShown";

function NoPiece({ overview }: { overview: SessionOverview }) {
    const { show } = useShown();
    const [wanted, setWanted] = useState<NewPiece | null>(null);
    return (
        <>
            <Empty
                icon="clapper"
                title="Aún no hay ninguna pieza"
                body="Empieza con toda la grabación, o elige un clip que se entienda por sí solo."
                action={
                    <>
                        <Button
                            variant="primary"
                            icon="plus"
                            onClick={() => setWanted(wholeRecording(overview))}
                        >
                            Crear pieza
                        </Button>
                        <Button onClick={() => show({ tab: "propuestas" })}>Ver propuestas de clip</Button>
                    </>
                }
            />
            <CreatePiece session={overview.session} wanted={wanted} onClose={() => setWanted(null)} />
        </>
    );
}

// Planned elsewhere, or copied from another one.
function NoList({ overview, piece }: { overview: SessionOverview; piece: ContentPiece }) {
    const [wanted, setWanted] = useState<NewPiece | null>(null);
    const clips = useMethod(
        "analysis.candidates",
        { session_id: overview.session.id },
        { changes: ["clip_candidate"] },
    );
    return (
        <Loaded from={clips} label="Buscando su clip…">
            {(found) => {
                const clip = found.find(({ id }) => id === clipOf(piece));
                return (
                    <>
                        <Empty
                            icon="clapper"
                            title={`«${piece.title}» aún no está montada`}
                            body={
                                clip
                                    ? `Se montará con el clip «${clip.title}».`
                                    : "Se montará con toda la grabación."
                            }
                            action={
                                <Button
                                    variant="primary"
                                    icon="plus"
                                    onClick={() =>
                                        setWanted(
                                            clip
                                                ? { title: piece.title, range: clip.range, clip, piece }
                                                : wholeRecording(overview, piece),
                                        )
                                    }
                                >
                                    Crear pieza
                                </Button>
                            }
                        />
                        <CreatePiece
                            session={overview.session}
                            wanted={wanted}
                            onClose={() => setWanted(null)}
                        />
                    </>
                );
            }}
        </Loaded>
    );
}

type Props = {
    overview: SessionOverview;
    children: (piece: ContentPiece & { edl_id: string }, all: ContentPiece[]) => ReactNode;
};

// The piece that the address names, else the oldest of the recording, as soon as it can be edited.
export function PieceTab({ overview, children }: Props) {
    const { piece: wanted } = useShown();
    const all = editablePieces(overview.pieces);
    const piece = wanted ? all.find(({ id }) => id === wanted) : all[0];
    if (!piece)
        return wanted ? (
            <PieceLookup key={wanted} id={wanted} otherwise={<Gone what="Esta pieza" />} />
        ) : (
            <NoPiece overview={overview} />
        );
    const { edl_id } = piece;
    return edl_id ? children({ ...piece, edl_id }, all) : <NoList overview={overview} piece={piece} />;
}
