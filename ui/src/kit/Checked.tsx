import type { ReactNode } from "react";
import { formatDate } from "./format";
import { Notice } from "./Notice";

type Props = {
    // What is true if all of it was looked at: "No se han detectado datos personales".
    title: string;
    // What wasn't looked at, or couldn't be: "la imagen de la grabación".
    unseen: string[];
    // When it was looked at, where that may have been long ago.
    at?: string | null;
    body?: string;
    action?: ReactNode;
};

// A sentence by which somebody stops worrying. It stands only where nothing is missing of what it speaks of.
export function Checked({ title, unseen, at, body, action }: Props) {
    const isWhole = unseen.length === 0;
    const said = [
        !isWhole && `Falta por comprobar: ${new Intl.ListFormat("es").format(unseen)}.`,
        at && `Última comprobación: ${formatDate(at, { time: true })}.`,
        body,
    ];
    return (
        <Notice
            tone={isWhole ? "ok" : "warn"}
            role="status"
            title={isWhole ? title : "No se sabe"}
            body={said.filter(Boolean).join(" ")}
            action={action}
        />
    );
}
