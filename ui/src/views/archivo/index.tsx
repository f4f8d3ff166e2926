import { Empty, Page } from "../../kit/Page";

export default function Archivo() {
    return (
        <Page title="Archivo">
            <Empty
                icon="archive"
                title="Todo tu trabajo"
                body="Aquí encontrarás tus proyectos y sus piezas, el calendario y las copias de seguridad."
            />
        </Page>
    );
}
