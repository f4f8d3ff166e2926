import { Empty, Page } from "../../kit/Page";

export default function Inicio() {
    return (
        <Page title="Inicio">
            <Empty
                icon="home"
                title="Qué quieres crear hoy"
                body="Aquí verás lo que tienes en marcha y podrás empezar un vídeo, un texto o unas láminas con un solo paso."
            />
        </Page>
    );
}
