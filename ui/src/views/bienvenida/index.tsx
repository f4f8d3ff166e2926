import { Empty, Page } from "../../kit/Page";

export default function Bienvenida() {
    return (
        <Page title="Bienvenida">
            <Empty
                icon="flag"
                title="Te damos la bienvenida a Vellamor"
                body="Aquí contarás a qué te dedicas y elegirás tus áreas de divulgación para empezar con buen pie."
            />
        </Page>
    );
}
