import { Empty, Page } from "../../kit/Page";

export default function Novedades() {
    return (
        <Page title="Novedades">
            <Empty
                icon="bell"
                title="Lo último de tus áreas"
                body="Aquí llegarán los artículos y las guías recientes de tus áreas de divulgación, listos para convertirse en ideas."
            />
        </Page>
    );
}
