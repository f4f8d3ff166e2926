import { useAddress } from "../../hooks/useAddress";
import { useMethod } from "../../hooks/useMethod";
import { Loaded } from "../../kit/Loaded";
import { Page } from "../../kit/Page";
import { Library } from "./library/Library";
import { OpenDeck } from "./OpenDeck";
import "./laminas.css";

export default function Laminas() {
    const address = useAddress("laminas");
    const presets = useMethod("slides.presets", {}, { changes: [] });
    const id = address.get("mazo");
    if (!presets.data)
        return (
            <Page title="Láminas">
                <Loaded from={presets} label="Cargando…">
                    {() => null}
                </Loaded>
            </Page>
        );
    if (id)
        return (
            <OpenDeck key={id} id={id} presets={presets.data} onClose={() => address.put({ mazo: null })} />
        );
    return <Library presets={presets.data} onOpen={(deck) => address.put({ mazo: deck })} />;
}
