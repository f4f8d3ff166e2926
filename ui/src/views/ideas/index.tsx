import { Empty, Page } from "../../kit/Page";

export default function Ideas() {
    return (
        <Page title="Ideas">
            <Empty
                icon="bulb"
                title="Tu tablón de ideas"
                body="Aquí reunirás lo que quieres contar, con su fuente y su fecha, y lo ordenarás en la agenda editorial."
            />
        </Page>
    );
}
