import type { ContentPiece, SessionOverview } from "../../api/contracts";
import { Button } from "../../kit/Button";
import { Loaded } from "../../kit/Loaded";
import { Menu } from "../../kit/Menu";
import { useAddress } from "./address";
import { Editor } from "./Editor";
import { useOpenList } from "./editing/openList";
import { Versions } from "./Versions";

type Props = { overview: SessionOverview; piece: ContentPiece & { edl_id: string }; all: ContentPiece[] };

export function OpenPiece({ overview, piece, all }: Props) {
    const opened = useOpenList(piece.edl_id);
    const { open: go } = useAddress();
    return (
        <Loaded from={opened} label="Abriendo la pieza…">
            {(open) => (
                <Editor
                    open={open}
                    overview={overview}
                    actions={
                        <>
                            {all.length > 1 && (
                                <Menu
                                    label="Otra pieza de la grabación"
                                    button={
                                        <Button variant="ghost" icon="clapper">
                                            Otra pieza
                                        </Button>
                                    }
                                    items={all.map(({ id, title }) => ({
                                        label: title,
                                        checked: id === piece.id,
                                        run: () => go({ tab: "editor", piece: id }),
                                    }))}
                                />
                            )}
                            <Versions open={open} />
                            <Button icon="download" onClick={() => go({ tab: "exportar" })}>
                                Exportar
                            </Button>
                        </>
                    }
                />
            )}
        </Loaded>
    );
}
