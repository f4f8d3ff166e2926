import { Empty, Page } from "../../kit/Page";

export default function Revision() {
    return (
        <Page title="Revisión">
            <Empty
                icon="shieldCheck"
                title="Nada sale sin revisar"
                body="Aquí contrastarás cada afirmación con su fuente y comprobarás que no se reconoce a ningún paciente."
            />
        </Page>
    );
}
