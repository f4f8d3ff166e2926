import { isInWebview } from "../api/connection";
import type { IconName } from "../kit/icons";

export type Section = {
    to: string;
    label: string;
    icon: IconName;
    hint: string;
    shortcut?: string;
    // By which people look for it, besides those of the hint.
    words?: string;
};

export const mainNavigation: Section[] = [
    {
        to: "/",
        label: "Inicio",
        icon: "home",
        hint: "Qué quieres crear hoy y qué tienes en marcha",
        shortcut: "G I",
    },
    {
        to: "/novedades",
        label: "Novedades",
        icon: "bell",
        hint: "Artículos y guías recientes de tus áreas de divulgación",
        words: "estudios nuevos búsquedas especialidad",
        shortcut: "G N",
    },
    {
        to: "/ideas",
        label: "Ideas",
        icon: "bulb",
        hint: "Tablón de ideas y agenda editorial",
        shortcut: "G D",
    },
    {
        to: "/publicaciones",
        label: "Publicaciones",
        icon: "send",
        hint: "Posts, textos largos, hilos, newsletter y copy de carrusel",
        words: "exportar escribir texto redes",
        shortcut: "G U",
    },
    {
        to: "/escritorio",
        label: "Escritorio",
        icon: "pen",
        hint: "Guiones y textos con referencias",
        words: "escribir exportar",
        shortcut: "G E",
    },
    {
        to: "/laminas",
        label: "Láminas",
        icon: "slides",
        hint: "Carruseles y diapositivas",
        words: "exportar presentación",
        shortcut: "G L",
    },
    {
        to: "/plato",
        label: "Plató",
        icon: "camera",
        hint: "Grabación con teleprompter",
        words: "grabar vídeo",
        shortcut: "G P",
    },
    {
        to: "/montaje",
        label: "Montaje",
        icon: "scissors",
        hint: "Clips, línea de tiempo y exportación",
        words: "exportar editar cortar vídeo subtítulos",
        shortcut: "G M",
    },
    {
        to: "/revision",
        label: "Revisión",
        icon: "shieldCheck",
        hint: "Afirmaciones, fuentes y privacidad",
        shortcut: "G R",
    },
    {
        to: "/archivo",
        label: "Archivo",
        icon: "archive",
        hint: "Proyectos, piezas y calendario",
        shortcut: "G A",
    },
];

export const secondaryNavigation: Section[] = [
    {
        to: "/marca",
        label: "Marca",
        icon: "frame",
        hint: "Identidad visual para todos tus contenidos: paleta, tipografías, logotipo y plantillas",
    },
    {
        to: "/perfil",
        label: "Perfil",
        icon: "user",
        hint: "A qué te dedicas, áreas de divulgación, ORCID, voz y conflictos de intereses",
    },
    {
        to: "/ajustes",
        label: "Ajustes",
        icon: "gear",
        hint: "Vellamor Cloud, privacidad y red, transcripción y capacidades",
    },
];

export const welcome: Section = {
    to: "/bienvenida",
    label: "Bienvenida",
    icon: "flag",
    hint: "A qué te dedicas, tus áreas de divulgación y la conexión con Vellamor Cloud",
};

// For those who build views; the program's window has no such page.
const kit: Section = { to: "/kit", label: "Kit", icon: "grid", hint: "Las piezas de la interfaz" };

const sections = [...mainNavigation, ...secondaryNavigation, welcome, ...(isInWebview ? [] : [kit])];

export function sectionForPath(path: string) {
    if (path === "" || path === "/") return mainNavigation[0];
    return sections.find(({ to }) => to !== "/" && (path === to || path.startsWith(`${to}/`)));
}

export function sectionForKey(key: string) {
    return mainNavigation.find(({ shortcut }) => shortcut?.endsWith(` ${key.toUpperCase()}`));
}
