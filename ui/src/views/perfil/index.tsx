import { Empty, Page } from "../../kit/Page";

export default function Perfil() {
    return (
        <Page title="Perfil">
            <Empty
                icon="user"
                title="Quién habla"
                body="Aquí contarás a qué te dedicas, tus áreas de divulgación, tu ORCID, tu voz y tus conflictos de intereses."
            />
        </Page>
    );
}
