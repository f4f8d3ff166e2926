import { useEffect, useSyncExternalStore } from "react";
import { Link, NavLink, useLocation, useNavigate } from "react-router";
import { AiConsent } from "../features/ai/AiConsent";
import { useGuardianStanding, useRetractionNotices } from "../features/guardian/standing";
import { setPaletteOpen, useShell } from "../hooks/program";
import { Badge } from "../kit/Badge";
import { IconButton } from "../kit/Button";
import { Icon } from "../kit/Icon";
import { Keys } from "../kit/Key";
import { tooltip } from "../kit/Tooltip";
import { addresses } from "../labels/addresses";
import { mainNavigation, type Section, secondaryNavigation, sectionForPath } from "../labels/navigation";
import { Notices } from "./Notices";
import { Palette } from "./Palette";
import { StatusBar } from "./StatusBar";
import { useShortcuts } from "./useShortcuts";
import { preloadView, Views } from "./Views";
import "./shell.css";

// Too narrow for more than the icons, as shell.css and tokens.css know it too.
const narrow = window.matchMedia("(width < 1100px)");

function useNarrow() {
    return useSyncExternalStore(
        (tell) => {
            narrow.addEventListener("change", tell);
            return () => narrow.removeEventListener("change", tell);
        },
        () => narrow.matches,
    );
}

// Where the user was last in each section. Its link leads back there, and from there to its beginning.
const lastSearch = new Map<string, string>();

function OpenAlerts() {
    const alerts = useGuardianStanding().data?.pending ?? 0;
    if (alerts === 0) return null;
    return (
        <Badge tone="danger">
            {alerts}
            <span className="sr-only">{alerts === 1 ? " alerta abierta" : " alertas abiertas"}</span>
        </Badge>
    );
}

function NavigationList({ sections }: { sections: Section[] }) {
    const { pathname, search } = useLocation();
    const current = sectionForPath(pathname);
    const isNarrow = useNarrow();
    useEffect(() => {
        if (current) lastSearch.set(current.to, search);
    }, [current, search]);
    return (
        <ul>
            {sections.map(({ to, label, icon, shortcut }) => (
                <li key={to}>
                    <NavLink
                        to={current?.to === to ? to : `${to}${lastSearch.get(to) ?? ""}`}
                        end={to === "/"}
                        className="vm-nav-link shell-link"
                        {...(isNarrow && tooltip(label))}
                        onPointerEnter={() => preloadView(to)}
                    >
                        <Icon name={icon} />
                        <span>{label}</span>
                        {to === "/revision" && <OpenAlerts />}
                        {shortcut && <kbd aria-hidden>{shortcut.at(-1)}</kbd>}
                    </NavLink>
                </li>
            ))}
        </ul>
    );
}

function TopBar({ section }: { section: Section | undefined }) {
    const navigate = useNavigate();
    return (
        <header className="shell-top">
            <nav className="shell-path" aria-label="Ruta">
                <Link to="/">Vellamor</Link>
                <Icon name="chevronRight" size={12} />
                <span aria-current="page">{section?.label ?? "Página desconocida"}</span>
            </nav>
            <button
                type="button"
                className="shell-search"
                aria-keyshortcuts="Control+K"
                onClick={() => setPaletteOpen(true)}
            >
                <Icon name="search" />
                <span>Buscar o ir a…</span>
                <span className="sr-only">Buscar y ejecutar acciones</span>
                <span aria-hidden>
                    <Keys>Ctrl K</Keys>
                </span>
            </button>
            <IconButton
                icon="keyboard"
                label="Atajos de teclado"
                onClick={() => navigate(addresses.settings("atajos"))}
            />
        </header>
    );
}

export function Shell() {
    const section = sectionForPath(useLocation().pathname);
    const paletteOpen = useShell((state) => state.paletteOpen);
    const awaitsKey = useShortcuts();
    const navigate = useNavigate();
    useRetractionNotices(() => navigate(addresses.guardian()));

    useEffect(() => {
        document.title = section && section.to !== "/" ? `${section.label} · Vellamor` : "Vellamor";
    }, [section]);

    return (
        <div className="shell">
            <a className="shell-skip" href="#contenido">
                Saltar al contenido
            </a>
            <nav className="shell-nav" aria-label="Principal" data-awaits-key={awaitsKey || undefined}>
                <Link className="shell-brand" to="/">
                    <img src="/favicon.svg" width={22} height={22} alt="" />
                    Vellamor
                </Link>
                <NavigationList sections={mainNavigation} />
                <NavigationList sections={secondaryNavigation} />
            </nav>
            <TopBar section={section} />
            <main className="shell-main" id="contenido" tabIndex={-1}>
                <Views />
            </main>
            <Notices />
            <StatusBar />
            {paletteOpen && <Palette />}
            <AiConsent />
        </div>
    );
}
