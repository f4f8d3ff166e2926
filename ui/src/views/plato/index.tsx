import { Empty, Page } from "../../kit/Page";

export default function Plato() {
    return (
        <Page title="Plató">
            <Empty
                icon="camera"
                title="Tu estudio de grabación"
                body="Aquí grabarás cámara, pantalla y micrófono leyendo el guion en el teleprompter."
            />
        </Page>
    );
}
