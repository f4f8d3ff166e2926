import { Empty, Page } from "../../kit/Page";

export default function Marca() {
    return (
        <Page title="Marca">
            <Empty
                icon="frame"
                title="Tu identidad visual"
                body="Aquí elegirás la paleta, las tipografías, el logotipo y las plantillas de todos tus contenidos."
            />
        </Page>
    );
}
