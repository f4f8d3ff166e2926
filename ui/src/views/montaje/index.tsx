import { useSearchParams } from "react-router";
import { Recording } from "./Recording";
import { Recordings } from "./Recordings";

export default function Montaje() {
    const [search] = useSearchParams();
    const id = search.get("sesion");
    return id ? <Recording key={id} id={id} /> : <Recordings />;
}
