import { Link } from "react-router";
import { count } from "../../kit/format";
import { Notice } from "../../kit/Notice";
import { addresses } from "../../labels/addresses";
import { tellApart } from "../../labels/pieces";
import type { BlockProps } from "./block";

// After a move to this computer: the key that signs stays where it is.
export function SignAgain({ home: { to_sign_again: pieces } }: BlockProps) {
    if (pieces.length === 0) return null;
    const notes = tellApart(pieces.map(({ piece }) => piece));
    return (
        <Notice
            tone="warn"
            title={`Hay que volver a firmar ${count(pieces.length, "pieza", "piezas")}`}
            body="Su aprobación se firmó en otro equipo, y una firma solo vale en el equipo en el que se hizo. Revisa y firma aquí antes de exportar."
            action={
                <ul className="home-links">
                    {pieces.map(({ piece: { id, title } }) => (
                        <li key={id}>
                            <Link to={addresses.pieceReview(id)}>{title}</Link>{" "}
                            <span className="muted">{notes.get(id)}</span>
                        </li>
                    ))}
                </ul>
            }
        />
    );
}
