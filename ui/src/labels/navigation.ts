import { isInWebview } from "../api/connection";
import type { IconName } from "../kit/icons";
import { type ViewName, viewAddress } from "./addresses";

export type Section = {
    to: string;
    label: string;
    icon: IconName;
    hint: string;
    shortcut?: string;
    // By which people look for it, besides those of the hint.
    words?: string;
};

type View = Omit<Section, "to"> & {
    // Where the frame links to it: with the views of the daily work, with those that are set up once, or nowhere.
    place: "daily" | "setup" | "nowhere";
};

// All views, in the order of their links. A view without an entry here can't be named, linked or found.
const views: { [Name in ViewName]: View } = {
    inicio: {
        label: "Inicio",
        icon: "home",
        hint: "Qué quieres crear hoy y qué tienes en marcha",
        shortcut: "G I",
        place: "daily",
    },
    novedades: {
        label: "Novedades",
        icon: "bell",
        hint: "Artículos y guías recientes de tus áreas de divulgación",
        words: "estudios nuevos búsquedas especialidad",
        shortcut: "G N",
        place: "daily",
    },
    ideas: {
        label: "Ideas",
        icon: "bulb",
        hint: "Tablón de ideas y agenda editorial",
        shortcut: "G D",
        place: "daily",
    },
    publicaciones: {
        label: "Publicaciones",
        icon: "send",
        hint: "Posts, textos largos, hilos, newsletter y texto de carrusel",
        words: "exportar escribir texto redes",
        shortcut: "G U",
        place: "daily",
    },
    escritorio: {
        label: "Escritorio",
        icon: "pen",
        hint: "Guiones y textos con referencias",
        words: "escribir exportar",
        shortcut: "G E",
        place: "daily",
    },
    laminas: {
        label: "Láminas",
        icon: "slides",
        hint: "Carruseles y diapositivas",
        words: "exportar presentación",
        shortcut: "G L",
        place: "daily",
    },
    plato: {
        label: "Plató",
        icon: "camera",
        hint: "Grabación con teleprompter",
        words: "grabar vídeo",
        shortcut: "G P",
        place: "daily",
    },
    montaje: {
        label: "Montaje",
        icon: "scissors",
        hint: "Clips, línea de tiempo y exportación",
        words: "exportar editar cortar vídeo subtítulos",
        shortcut: "G M",
        place: "daily",
    },
    revision: {
        label: "Revisión",
        icon: "shieldCheck",
        hint: "Afirmaciones, fuentes y privacidad",
        shortcut: "G R",
        place: "daily",
    },
    archivo: {
        label: "Archivo",
        icon: "archive",
        hint: "Proyectos, piezas y calendario",
        shortcut: "G A",
        place: "daily",
    },
    marca: {
        label: "Marca",
        icon: "frame",
        hint: "Identidad visual para todos tus contenidos: paleta, tipografías, logotipo y plantillas",
        place: "setup",
    },
    perfil: {
        label: "Perfil",
        icon: "user",
        hint: "A qué te dedicas, áreas de divulgación, ORCID, voz y conflictos de intereses",
        place: "setup",
    },
    ajustes: {
        label: "Ajustes",
        icon: "gear",
        hint: "Vellamor Cloud, privacidad y red, transcripción y capacidades",
        place: "setup",
    },
    bienvenida: {
        label: "Bienvenida",
        icon: "flag",
        hint: "A qué te dedicas, tus áreas de divulgación y la conexión con Vellamor Cloud",
        place: "nowhere",
    },
    // For those who build views; the program's window has no such page.
    kit: { label: "Kit", icon: "grid", hint: "Las piezas de la interfaz", place: "nowhere" },
};

const names = Object.keys(views) as ViewName[];

const sectionOf = (name: ViewName): Section => ({ to: viewAddress(name), ...views[name] });

const linkedFrom = (place: View["place"]) =>
    names.filter((name) => views[name].place === place).map(sectionOf);

export const mainNavigation = linkedFrom("daily");
export const secondaryNavigation = linkedFrom("setup");
export const welcome = sectionOf("bienvenida");

const sections = names.filter((name) => name !== "kit" || !isInWebview).map(sectionOf);

export function sectionForPath(path: string) {
    const [, first] = path.split("/");
    return sections.find(({ to }) => to === `/${first ?? ""}`);
}

export function sectionForKey(key: string) {
    return mainNavigation.find(({ shortcut }) => shortcut?.endsWith(` ${key.toUpperCase()}`));
}
