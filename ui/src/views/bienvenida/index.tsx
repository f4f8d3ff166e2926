import { useNavigate } from "react-router";
import { Page } from "../../kit/Page";
import { viewAddress } from "../../labels/addresses";
import { TranscriptionStep } from "./TranscriptionStep";

export default function Bienvenida() {
    const navigate = useNavigate();
    return (
        <Page title="Bienvenida" description="Prepara tu estudio. Puedes cambiarlo todo después, en Ajustes.">
            <TranscriptionStep onDone={() => navigate(viewAddress("plato"))} />
        </Page>
    );
}
