import { Empty, Page } from "../../kit/Page";

export default function Montaje() {
    return (
        <Page title="Montaje">
            <Empty
                icon="scissors"
                title="De la grabación a los clips"
                body="Aquí cortarás tus grabaciones en la línea de tiempo, añadirás subtítulos y exportarás cada formato."
            />
        </Page>
    );
}
