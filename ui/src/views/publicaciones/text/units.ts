import type { PieceKind, PublicationRules, PublicationUnit, UnitRole } from "../../../api/contracts";
import { isEmpty, joinSources, trimmed } from "../../../features/writing/units";

// What belongs to a mail itself, not to its text.
export const isMailLine = ({ role }: { role: UnitRole }) => role === "SUBJECT" || role === "PREHEADER";

const hasHeading = (role: UnitRole) => role === "SLIDE" || role === "SECTION";

const mainRoles: Partial<Record<PieceKind, UnitRole>> = {
    THREAD: "ITEM",
    CAROUSEL: "SLIDE",
    NEWSLETTER: "SECTION",
    RESEARCH_SUMMARY: "SECTION",
};

const mainRole = (kind: PieceKind) => mainRoles[kind] ?? "BODY";

// The position counts the units of the same role from 0 (src/editorial/publications/units.h names them alike).
export function unitLabel(kind: PieceKind, role: UnitRole, position: number) {
    switch (role) {
        case "BODY":
            return "Texto";
        case "ITEM":
            return `Elemento ${position + 1}`;
        case "SLIDE":
            return position === 0 ? "Lámina 1 · Portada" : `Lámina ${position + 1}`;
        case "SUBJECT":
            return "Asunto";
        case "PREHEADER":
            return "Preencabezado";
        case "SECTION":
            return `${kind === "RESEARCH_SUMMARY" ? "Apartado" : "Sección"} ${position + 1}`;
    }
}

// Each unit with its position among those of its role.
export function withPositions(units: PublicationUnit[]) {
    const next: Partial<Record<UnitRole, number>> = {};
    return units.map((unit) => {
        const position = next[unit.role] ?? 0;
        next[unit.role] = position + 1;
        return { unit, position };
    });
}

const unnumbered = (kind: PieceKind): Partial<Record<UnitRole, string>> => ({
    ITEM: "Elemento sin número",
    SLIDE: "Lámina sin número",
    SECTION: `${kind === "RESEARCH_SUMMARY" ? "Apartado" : "Sección"} sin número`,
});

// As they are called when the text leaves. An empty one stays here, and has no number where others follow it.
export function labelsOf(kind: PieceKind, units: PublicationUnit[]) {
    const next: Partial<Record<UnitRole, number>> = {};
    const last: Partial<Record<UnitRole, number>> = {};
    units.forEach((unit, index) => {
        if (!isEmpty(unit)) last[unit.role] = index;
    });
    return new Map(
        units.map((unit, index) => {
            const { id, role } = unit;
            const name = isEmpty(unit) && index < (last[role] ?? 0) && unnumbered(kind)[role];
            if (name) return [id, name];
            const position = next[role] ?? 0;
            next[role] = position + 1;
            return [id, unitLabel(kind, role, position)];
        }),
    );
}

// 0 is none.
export function limitsOf(rules: PublicationRules, role: UnitRole) {
    const limits: Partial<Record<UnitRole, [text: number, heading: number]>> = {
        ITEM: [rules.unit_max_chars, rules.heading_max_chars],
        SLIDE: [rules.unit_max_chars, rules.heading_max_chars],
        SUBJECT: [rules.subject_max_chars, 0],
        PREHEADER: [rules.preheader_max_chars, 0],
    };
    const [text, heading] = limits[role] ?? [0, 0];
    return { text, heading };
}

const guidance: Partial<Record<string, string[]>> = {
    ITEM: [
        "Abre con la idea principal: de qué va el hilo y por qué importa.",
        "Contexto: a quién afecta y qué se sabía hasta ahora.",
        "Qué dice la evidencia: población, comparación y magnitud.",
        "Límites: qué no se sabe, a quién no aplica, qué tipo de estudio es.",
        "Cierre: la idea que debe quedar y qué puede hacer quien lo lee.",
        "Una idea por elemento.",
    ],
    SLIDE: [
        "Una línea de contexto bajo el titular, o nada.",
        "Por qué importa ahora y a quién afecta.",
        "La idea principal, en una frase que se entienda sola.",
        "Cómo lo sabemos: tipo de estudio, población, magnitud.",
        "Límites de la evidencia: qué no se puede concluir.",
        "Cierre: qué puede hacer quien lo lee.",
        "Una idea por lámina.",
    ],
    "RESEARCH_SUMMARY SECTION": [
        "La pregunta del estudio, la población y la comparación.",
        "El resultado principal con su magnitud y su incertidumbre, tal como lo da la fuente.",
        "Limitaciones del diseño, a quién no aplica, qué queda por saber.",
        "Qué cambia (o no) en la práctica, sin ir más allá de los datos.",
        "Una idea por sección, con su subtítulo.",
    ],
    SECTION: [
        "Entradilla: qué vas a contar y por qué ahora.",
        "Desarrollo: qué dice la evidencia, con sus condiciones.",
        "Límites de la evidencia y qué puede hacer quien lo lee.",
        "Una idea por sección, con su subtítulo.",
    ],
    SUBJECT: ["Di de qué va, sin promesas ni mayúsculas."],
    PREHEADER: ["La frase que acompaña al asunto en la bandeja de entrada."],
    "VIDEO_CAPTION BODY": ["De qué trata el vídeo, para quién es y qué límites tiene lo que cuenta."],
    BODY: [
        "Abre con la idea principal. Explica qué se sabe, con qué certeza y a quién aplica. Cierra con lo que puede hacer quien lo lee.",
    ],
};

// What an empty field says. The last one of a list is for all that follow.
export function guidanceOf(kind: PieceKind, role: UnitRole, position: number) {
    const list = guidance[`${kind} ${role}`] ?? guidance[role] ?? [""];
    return list[Math.min(position, list.length - 1)];
}

export function headingGuidanceOf(kind: PieceKind, role: UnitRole, position: number) {
    if (role === "SLIDE") return position === 0 ? "Titular de portada" : "Titular de la lámina";
    return kind === "RESEARCH_SUMMARY" ? "Título del apartado" : "Subtítulo de la sección";
}

const newUnit = (role: UnitRole, fields: Partial<PublicationUnit> = {}): PublicationUnit => ({
    id: crypto.randomUUID(),
    role,
    text: "",
    source_ids: [],
    ...(hasHeading(role) && { heading: "" }),
    ...fields,
});

// What an operation makes of the units, and where the author goes on writing. Nothing when it can't be done.
export type Edited = { units: PublicationUnit[]; id: string; at?: number } | null;

const placeOf = (units: PublicationUnit[], id: string) => units.findIndex((unit) => unit.id === id);

// Behind the unit, or at the end.
export function addUnit(kind: PieceKind, units: PublicationUnit[], after: string | null): Edited {
    const place = after === null ? units.length - 1 : placeOf(units, after);
    const last = units[place];
    // The text of a mail begins behind its lines.
    const from = last && isMailLine(last) ? units.findLastIndex(isMailLine) : place;
    const unit = newUnit(last && !isMailLine(last) ? last.role : mainRole(kind));
    return { units: units.toSpliced(from + 1, 0, unit), id: unit.id };
}

export function addMailLine(units: PublicationUnit[], role: "SUBJECT" | "PREHEADER"): Edited {
    const unit = newUnit(role);
    const place = role === "SUBJECT" ? 0 : units.findIndex((other) => other.role !== "SUBJECT");
    return { units: units.toSpliced(place < 0 ? units.length : place, 0, unit), id: unit.id };
}

export function moveUnit(units: PublicationUnit[], id: string, step: -1 | 1): Edited {
    const place = placeOf(units, id);
    const unit = units[place];
    const other = units[place + step];
    if (!unit || !other || isMailLine(unit) || isMailLine(other)) return null;
    return { units: units.with(place, other).with(place + step, unit), id };
}

export function splitUnit(units: PublicationUnit[], id: string, at: number): Edited {
    const place = placeOf(units, id);
    const unit = units[place];
    if (!unit || isMailLine(unit) || unit.role === "BODY") return null;
    const before = trimmed(unit.text.slice(0, at), { start: false });
    const after = trimmed(unit.text.slice(at), { end: false });
    if (!trimmed(before) || !after) return null;
    const next = newUnit(unit.role, { text: after, source_ids: unit.source_ids });
    return { units: units.toSpliced(place, 1, { ...unit, text: before }, next), id: next.id, at: 0 };
}

export function joinUnit(units: PublicationUnit[], id: string): Edited {
    const place = placeOf(units, id);
    const unit = units[place];
    const last = units[place - 1];
    if (!unit || !last || isMailLine(unit) || last.role !== unit.role) return null;
    const before = trimmed(last.text, { start: false });
    const after = trimmed(unit.text, { end: false });
    const headings = [last.heading, unit.heading].filter((heading) => trimmed(heading ?? ""));
    // A heading that has no place any more is text.
    const spare = headings.length > 1 ? `${trimmed(headings[1] ?? "")}\n` : "";
    const rest = spare + after;
    const between = trimmed(before) && trimmed(rest) ? (spare ? "\n\n" : " ") : "";
    const joined: PublicationUnit = {
        ...last,
        text: before + between + rest,
        source_ids: joinSources(last.source_ids, unit.source_ids),
        ...(last.heading !== undefined && { heading: headings[0] ?? "" }),
    };
    return {
        units: units.toSpliced(place - 1, 2, joined),
        id: last.id,
        at: before.length + between.length,
    };
}

export function canRemove(units: PublicationUnit[], unit: PublicationUnit) {
    return isMailLine(unit) || units.filter((other) => !isMailLine(other)).length > 1;
}

export function removeUnit(units: PublicationUnit[], id: string): Edited {
    const place = placeOf(units, id);
    if (place < 0 || !canRemove(units, units[place])) return null;
    const left = units.toSpliced(place, 1);
    return { units: left, id: left[Math.max(0, place - 1)].id };
}

// A first sentence takes its place where the text begins.
export function placeOpening(units: PublicationUnit[], opening: string): Edited {
    const target = units.find(({ role }) => role === "SUBJECT") ?? units.find((unit) => !isMailLine(unit));
    if (!target) return null;
    const text = trimmed(target.text) ? `${opening}\n\n${target.text}` : opening;
    const changed =
        target.role === "SUBJECT"
            ? { ...target, text: opening }
            : target.heading !== undefined
              ? { ...target, heading: opening }
              : { ...target, text };
    return { units: units.map((unit) => (unit === target ? changed : unit)), id: target.id };
}
