import { Empty, Page } from "../../kit/Page";

export default function Publicaciones() {
    return (
        <Page title="Publicaciones">
            <Empty
                icon="send"
                title="Textos para cada red"
                body="Aquí escribirás posts, hilos, newsletters y textos de carrusel, con los límites de cada plataforma a la vista."
            />
        </Page>
    );
}
