import { useState } from "react";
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
    // Whoever closes a deck goes on with it in the list.
    const [left, setLeft] = useState<string | null>(null);
    function close() {
        setLeft(id);
        address.put({ mazo: null });
    }
    if (!presets.data)
        return (
            <Page title="Láminas">
                <Loaded from={presets} label="Cargando…">
                    {() => null}
                </Loaded>
            </Page>
        );
    if (id) return <OpenDeck key={id} id={id} presets={presets.data} onClose={close} />;
    return <Library presets={presets.data} left={left} onOpen={(deck) => address.put({ mazo: deck })} />;
}
