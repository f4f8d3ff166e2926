import { Link } from "react-router";
import { Icon } from "../../kit/Icon";
import type { IconName } from "../../kit/icons";
import { viewAddress } from "../../labels/addresses";

const ways: { to: string; icon: IconName; label: string; hint: string }[] = [
    {
        to: viewAddress("publicaciones"),
        icon: "send",
        label: "Publicación",
        hint: "Post, hilo, newsletter o resumen",
    },
    {
        to: viewAddress("laminas"),
        icon: "slides",
        label: "Carrusel",
        hint: "Láminas y diapositivas con tu marca",
    },
    {
        to: viewAddress("escritorio"),
        icon: "pen",
        label: "Guion",
        hint: "Texto por escenas, con sus referencias",
    },
    {
        to: viewAddress("plato"),
        icon: "camera",
        label: "Vídeo",
        hint: "Graba con teleprompter y monta los clips",
    },
];

export function Create() {
    return (
        <nav className="home-create" aria-label="Crear">
            {ways.map(({ to, icon, label, hint }) => (
                <Link key={to} to={to}>
                    <Icon name={icon} size={20} />
                    <span>
                        <strong>{label}</strong>
                        <small>{hint}</small>
                    </span>
                    <Icon name="arrowRight" />
                </Link>
            ))}
        </nav>
    );
}
