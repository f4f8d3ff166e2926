import { useAddress } from "./address";
import { Gone, PieceLookup } from "./Gone";
import { Recording } from "./Recording";
import { Recordings } from "./Recordings";
import "./montaje.css";

export default function Montaje() {
    const { session, piece } = useAddress();
    if (session) return <Recording key={session} id={session} />;
    if (piece) return <PieceLookup id={piece} otherwise={<Gone what="Esta pieza" isPage />} />;
    return <Recordings />;
}
