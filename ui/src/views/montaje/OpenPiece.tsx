import { useState } from "react";
import { Link } from "react-router";
import type { ContentPiece, SessionOverview } from "../../api/contracts";
import { Button, buttonClass } from "../../kit/Button";
import { Icon } from "../../kit/Icon";
import { Loaded } from "../../kit/Loaded";
import { Menu } from "../../kit/Menu";
import { addresses } from "../../labels/addresses";
import { tellApart } from "../../labels/pieces";
import { CreatePiece, type NewPiece, wholeRecording } from "./CreatePiece";
import { Editor } from "./Editor";
import { useOpenList } from "./editing/openList";
import type { ProcessingState } from "./useProcessing";
import { useShown } from "./useShown";
import { Versions } from "./Versions";

function MissingCopies({ steps, runStep }: ProcessingState) {
    const isMaking = steps.some(({ id, state }) => id === "derivatives" && state === "RUNNING");
    return (
        <ul className="editor__warnings">
            <li>
                <Icon name="triangle" />
                <span>Faltan las copias ligeras: puedes montar, pero sin imagen ni sonido.</span>
                <Button size="sm" busy={isMaking || runStep.busy} onClick={() => runStep.run("derivatives")}>
                    Crear copias ligeras
                </Button>
            </li>
        </ul>
    );
}

type Props = {
    overview: SessionOverview;
    processing: ProcessingState;
    piece: ContentPiece & { edl_id: string };
    all: ContentPiece[];
};

export function OpenPiece({ overview, processing, piece, all }: Props) {
    const opened = useOpenList(piece.edl_id);
    const { show } = useShown();
    const [wanted, setWanted] = useState<NewPiece | null>(null);
    const notes = tellApart(all);
    return (
        <Loaded from={opened} label="Abriendo la pieza…">
            {(open) => (
                <>
                    {!overview.derivatives && !processing.away && <MissingCopies {...processing} />}
                    <Editor
                        open={open}
                        overview={overview}
                        actions={
                            <>
                                <Menu
                                    label="Piezas de la grabación"
                                    align="end"
                                    button={
                                        <Button variant="ghost" icon="clapper">
                                            Piezas
                                        </Button>
                                    }
                                    items={[
                                        ...all.map(({ id, title }) => ({
                                            label: `${title} · ${notes.get(id)}`,
                                            checked: id === piece.id,
                                            run: () => show({ tab: "editor", piece: id }),
                                        })),
                                        "separator",
                                        {
                                            label: "Crear otra pieza…",
                                            icon: "plus",
                                            run: () => setWanted(wholeRecording(overview)),
                                        },
                                    ]}
                                />
                                <Versions open={open} />
                                <Link
                                    to={addresses.pieceReview(piece.id)}
                                    className={buttonClass({ variant: "ghost" })}
                                >
                                    <Icon name="shieldCheck" />
                                    Revisión
                                </Link>
                                <Button icon="download" onClick={() => show({ tab: "exportar" })}>
                                    Exportar
                                </Button>
                            </>
                        }
                    />
                    <CreatePiece session={overview.session} wanted={wanted} onClose={() => setWanted(null)} />
                </>
            )}
        </Loaded>
    );
}
