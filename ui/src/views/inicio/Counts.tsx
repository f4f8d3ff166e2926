import { Link } from "react-router";
import { count } from "../../kit/format";
import { viewAddress } from "../../labels/addresses";
import type { BlockProps } from "./block";

export function Counts({ home: { counts } }: BlockProps) {
    return (
        <section className="home-counts muted" aria-label="Resumen de la biblioteca">
            <span>{count(counts.scripts, "guion", "guiones")}</span>
            <span>{count(counts.sessions, "sesión", "sesiones")}</span>
            <span>{count(counts.pieces, "pieza", "piezas")}</span>
            <span>{count(counts.sources, "fuente", "fuentes")}</span>
            <Link to={viewAddress("ideas")}>{count(counts.ideas_new, "idea nueva", "ideas nuevas")}</Link>
        </section>
    );
}
