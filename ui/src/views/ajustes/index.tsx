import { Link } from "react-router";
import { useAddress } from "../../hooks/useAddress";
import { Icon } from "../../kit/Icon";
import { Page } from "../../kit/Page";
import { addresses } from "../../labels/addresses";
import { sections } from "./sections";
import "./ajustes.css";

export default function Ajustes() {
    const asked = useAddress("ajustes").get("seccion");
    const current = sections.find(({ slug }) => slug === asked) ?? sections[0];
    return (
        <div className="ajustes">
            <nav className="ajustes-list" aria-label="Secciones de ajustes">
                <p>Ajustes</p>
                <ul>
                    {sections.map(({ slug, label, icon }) => (
                        <li key={slug}>
                            <Link
                                className="vm-nav-link"
                                to={addresses.settings(slug)}
                                aria-current={slug === current.slug ? "page" : undefined}
                            >
                                <Icon name={icon} />
                                {label}
                            </Link>
                        </li>
                    ))}
                </ul>
            </nav>
            <Page key={current.slug} title={current.label} description={current.lead}>
                <div className="vm-stack">
                    <current.Body />
                </div>
            </Page>
        </div>
    );
}
