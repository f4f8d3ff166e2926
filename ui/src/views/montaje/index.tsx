import { Gone, PieceLookup } from "./Gone";
import { Recording } from "./Recording";
import { Recordings } from "./Recordings";
import { useShown } from "./useShown";
import "./montaje.css";

export default function Montaje() {
    const { session, piece } = useShown();
    if (session) return <Recording key={session} id={session} />;
    if (piece) return <PieceLookup id={piece} otherwise={<Gone what="Esta pieza" isPage />} />;
    return <Recordings />;
}
