import { useState } from "react";
import { useNavigate } from "react-router";
import type { ContentPiece, PrivacyFinding } from "../../../api/contracts";
import { FindingList } from "../../../features/privacy/FindingList";
import { isPending, useFindings } from "../../../features/privacy/findings";
import { useShownData } from "../../../features/privacy/shownData";
import { Checked } from "../../../kit/Checked";
import { Loaded } from "../../../kit/Loaded";
import { addresses } from "../../../labels/addresses";

type Props = { piece: ContentPiece; session: string };

// What the piece lets be seen of patients in its recording. That has hundreds, of which most stand elsewhere.
export function SeenData({ piece, session }: Props) {
    const navigate = useNavigate();
    const found = useFindings({ subject_type: "session_frames", subject_id: session });
    const shown = useShownData(piece.id);
    // What was decided can be decided anew.
    const [listed] = useState(() => new Set<string>());
    for (const finding of found.data ?? [])
        if (shown.isBlocking(finding) || (!isPending(finding) && shown.of(finding)?.times.length))
            listed.add(finding.id);
    const wayTo = (finding: PrivacyFinding) => {
        const [first] = shown.of(finding)?.open ?? [];
        return first ? () => navigate(addresses.pieceMoment(piece.id, first.start_ns)) : null;
    };
    return (
        <Loaded from={found} label="Buscando posibles datos personales…">
            {(findings) =>
                listed.size === 0 ? (
                    <Checked
                        title="Nada de lo encontrado en la grabación queda a la vista en esta pieza"
                        unseen={shown.isSearched ? [] : ["la imagen de la grabación"]}
                        body="Puede haber texto que se vea un momento o que no se haya sabido leer: mira el vídeo entero."
                    />
                ) : (
                    <FindingList
                        findings={findings.filter(({ id }) => listed.has(id))}
                        canAcceptRisk
                        scope="esta grabación"
                        wayTo={wayTo}
                        whyNoMask={shown.whyCovered}
                        onMask={async (chosen) =>
                            navigate(
                                addresses.pieceMasking(
                                    piece.id,
                                    chosen.map(({ id }) => id),
                                ),
                            )
                        }
                    />
                )
            }
        </Loaded>
    );
}
