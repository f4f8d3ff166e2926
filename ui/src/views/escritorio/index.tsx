import { Empty, Page } from "../../kit/Page";

export default function Escritorio() {
    return (
        <Page title="Escritorio">
            <Empty
                icon="pen"
                title="Guiones con sus referencias"
                body="Aquí escribirás tus guiones por bloques y enlazarás cada afirmación con la fuente que la respalda."
            />
        </Page>
    );
}
