import type { IconName } from "../kit/icons";
import { plainText } from "../kit/text";
import { viewAddress } from "./addresses";
import { mainNavigation, secondaryNavigation, sectionForPath } from "./navigation";

// A part of a view that has an address of its own, and by what other words people look for it.
type Part = { label: string; words: string; icon?: IconName; hint?: string };

export const settingsParts = {
    cloud: {
        label: "Vellamor Cloud",
        icon: "send",
        hint: "clave y conexión con la IA",
        words: "API inteligencia artificial asistente conectar nube",
    },
    modelos: {
        label: "Transcripción",
        icon: "mic",
        words: "transcribir modelos descargar voz dictado subtítulos vocabulario",
    },
    privacidad: {
        label: "Privacidad y red",
        icon: "lock",
        words: "modo sin conexión internet permisos destinos registro de salida pacientes datos personales",
    },
    proveedores: {
        label: "Otros proveedores",
        icon: "link",
        words: "clave API IA inteligencia artificial modelos",
    },
    capacidades: {
        label: "Capacidades del equipo",
        icon: "cpu",
        words: "equipo ordenador cámara micrófono rendimiento qué funciona",
    },
    atajos: {
        label: "Atajos de teclado",
        icon: "keyboard",
        words: "ayuda manual instrucciones teclas accesos rápidos cómo se usa",
    },
    almacenamiento: {
        label: "Almacenamiento",
        icon: "disk",
        words: "espacio disco carpeta de datos dónde se guarda cifrar",
    },
    licencias: { label: "Licencias", icon: "book", words: "créditos software libre tipografías acerca de" },
    diagnostico: {
        label: "Diagnóstico",
        icon: "info",
        words: "ayuda soporte informe error fallo problema versión acerca de",
    },
} as const satisfies Record<string, Part>;

export const archiveParts = {
    carpetas: { label: "Carpetas", words: "proyectos piezas grabaciones guiones series" },
    kanban: { label: "Tablero", words: "kanban columnas estados flujo de trabajo" },
    calendario: { label: "Calendario", words: "agenda planificar programar fechas publicar" },
    buscar: { label: "Buscar", words: "búsqueda encontrar filtrar" },
    mantenimiento: {
        label: "Mantenimiento",
        hint: "copias de seguridad, papelera y espacio",
        words: "copia backup restaurar recuperar eliminados borrados liberar referencias rotas",
    },
} satisfies Record<string, Part>;

export const profileParts = {
    perfil: { label: "Perfil profesional", words: "nombre ORCID afiliación profesión especialidad" },
    voz: { label: "Voz de marca", words: "tono estilo expresiones formalidad" },
    identidad: { label: "Tu marca", words: "logotipo colores identidad" },
    lineas: { label: "Líneas editoriales", words: "temas palabras clave ecuaciones PubMed" },
    conflictos: { label: "Conflictos de intereses", words: "declaración patrocinio financiación" },
    memoria: { label: "Memoria editorial", words: "lo aprendido preferencias decisiones" },
    audiencias: { label: "Audiencias", words: "público pacientes destinatarios" },
} satisfies Record<string, Part>;

export const reviewParts = {
    revision: { label: "Piezas y guiones", words: "afirmaciones firmar aprobar comprobar revisar" },
    fuentes: {
        label: "Fuentes",
        words: "biblioteca bibliografía referencias artículos estudios importar DOI PMID",
    },
    guardian: { label: "Guardian", words: "vigilar alertas retractaciones avisos" },
} satisfies Record<string, Part>;

export type Place = { to: string; label: string; icon: IconName; hint: string };

const list = (parts: Record<string, Part>, addressOf: (name: string) => string) =>
    Object.entries(parts).map(([name, { label, words, icon, hint }]) => {
        const to = addressOf(name);
        const view = sectionForPath(to.split("?")[0]) ?? mainNavigation[0];
        return {
            to,
            label,
            icon: icon ?? view.icon,
            hint: [view.label, hint].filter(Boolean).join(": "),
            words: `${words} ${hint ?? ""}`,
        };
    });

const sections = [...mainNavigation, ...secondaryNavigation];
const parts = [
    ...list(settingsParts, (name) => viewAddress("ajustes", { seccion: name })),
    ...list(archiveParts, (name) => viewAddress("archivo", { vista: name })),
    ...list(reviewParts, (name) => viewAddress("revision", { vista: name })),
    ...list(profileParts, (name) => viewAddress("perfil", { seccion: name })),
];

const wordsOf = (text: string) => plainText(text).match(/[\p{L}\p{N}]+/gu) ?? [];

// That many letters from within a word lead to few others.
const ENOUGH = 4;

// Where somebody may want to go who types that: any beginnings of words, in any order. What is called so comes before
// what only has to do with it, and last what has it within its name. Without a word, all sections.
export function findPlaces(query: string): Place[] {
    const wanted = wordsOf(query);
    if (wanted.length === 0) return query.trim() ? [] : sections;
    const isIn = (text: string) => {
        const words = wordsOf(text);
        return wanted.every((beginning) => words.some((word) => word.startsWith(beginning)));
    };
    const isWithin = (text: string) =>
        wanted.every((part) => part.length >= ENOUGH && plainText(text).includes(part));
    const rankOf = ({ label, words }: { label: string; words: string }) =>
        [isIn(label), isIn(`${label} ${words}`), isWithin(label)].indexOf(true);
    return [
        ...sections.map((section) => ({ ...section, words: `${section.hint} ${section.words ?? ""}` })),
        ...parts,
    ]
        .filter((place) => rankOf(place) >= 0)
        .sort((one, other) => rankOf(one) - rankOf(other));
}
