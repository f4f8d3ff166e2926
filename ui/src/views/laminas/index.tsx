import { Empty, Page } from "../../kit/Page";

export default function Laminas() {
    return (
        <Page title="Láminas">
            <Empty
                icon="slides"
                title="Carruseles y diapositivas"
                body="Aquí prepararás láminas con tu marca y las exportarás como imágenes, PDF o presentación."
            />
        </Page>
    );
}
