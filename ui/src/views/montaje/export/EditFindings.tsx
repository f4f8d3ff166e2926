import type { ContentPiece, EditDecisionList, PrivacyFinding } from "../../../api/contracts";
import { FindingList, foundBy } from "../../../features/privacy/FindingList";
import { isPending, useFindings } from "../../../features/privacy/findings";
import { count } from "../../../kit/format";
import { Notice } from "../../../kit/Notice";
import { select, whereLeft } from "../editing/cursor";
import { itemsOf } from "../list/items";
import { useShown } from "../useShown";

// The texts that are looked through, one below the other as the backend puts them (src/privacy/edit_texts.cpp).
function textsOf(list: EditDecisionList) {
    return itemsOf(list)
        .filter(({ enabled }) => enabled)
        .flatMap((item) => {
            const { kind } = item;
            if (kind.type === "SUBTITLE") return [{ item, text: kind.text }];
            if (kind.type === "CITATION") return [{ item, text: kind.label }];
            if (kind.type !== "TITLE") return [];
            return [{ item, text: kind.subtitle === null ? kind.text : `${kind.text}\n${kind.subtitle}` }];
        })
        .sort(
            (one, other) =>
                one.item.timeline.start_ns - other.item.timeline.start_ns || (one.text < other.text ? -1 : 1),
        );
}

export function itemWith(list: EditDecisionList, { location }: PrivacyFinding) {
    if (location.type !== "TEXT") return;
    let end = 0;
    return textsOf(list).find(({ text }) => {
        end += [...text].length + 1;
        return location.char_start < end;
    })?.item;
}

type Props = { piece: ContentPiece; list: EditDecisionList };

// What titles, subtitles and labels of the piece say of patients. It is there before any video is made.
export function EditFindings({ piece, list }: Props) {
    const { data: findings = [] } = useFindings({ subject_type: "edl", subject_id: list.id });
    const { show } = useShown();
    const pending = findings.filter(isPending).length;
    if (findings.length === 0) return null;
    function wayTo(finding: PrivacyFinding) {
        const item = itemWith(list, finding);
        if (!item) return null;
        return () => {
            whereLeft(list.id).at = item.timeline.start_ns;
            select(item.id);
            show({ tab: "editor", piece: piece.id });
        };
    }
    return (
        <section className="findings" aria-labelledby="textos-titulo">
            <h3 id="textos-titulo">Datos personales en los textos de la pieza</h3>
            {pending > 0 && (
                <Notice
                    tone="warn"
                    role="status"
                    title={`${count(pending, "posible dato personal", "posibles datos personales")} en títulos, subtítulos o rótulos`}
                    body="Se leerá en el vídeo tal como está escrito. Corrígelo en el editor, o di qué es."
                />
            )}
            <FindingList
                label="Avisos de los textos de la pieza"
                findings={findings}
                canAcceptRisk
                scope="esta pieza"
                describe={(finding) =>
                    [foundBy(finding), finding.resolution_note && `Motivo: ${finding.resolution_note}`]
                        .filter(Boolean)
                        .join(" · ")
                }
                wayTo={wayTo}
            />
        </section>
    );
}
