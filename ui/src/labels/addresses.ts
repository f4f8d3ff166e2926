// The views, each with what it reads from its address (hooks/useAddress), and so all that a link can ask of it.
export type AddressKeys = {
    ajustes: "seccion";
    archivo: "vista" | "proyecto" | "pieza" | "busca";
    bienvenida: never;
    escritorio: "guion" | "nuevo" | "fuente";
    ideas: "idea";
    inicio: never;
    kit: "archivo";
    laminas: "mazo";
    marca: never;
    montaje: "sesion" | "pieza" | "vista" | "momento" | "tapar";
    novedades: "area";
    perfil: "seccion";
    plato: "sesion" | "guion" | "preparar";
    publicaciones: "pieza" | "nueva" | "fuente" | "idea" | "guion" | "transcripcion" | "proyecto";
    revision: "vista" | "pieza" | "guion" | "fuente" | "afirmacion";
};

export type ViewName = keyof AddressKeys;

export function viewAddress<View extends ViewName>(
    view: View,
    asked: { [Key in AddressKeys[View]]?: string } = {},
) {
    // What is still undecided isn't asked.
    const known = Object.entries<string | undefined>(asked).filter(
        (entry): entry is [string, string] => entry[1] !== undefined,
    );
    const search = new URLSearchParams(known).toString();
    const path = view === "inicio" ? "/" : `/${view}`;
    return search ? `${path}?${search}` : path;
}

// The places that one can link to.
export const addresses = {
    project: (id: string) => viewAddress("archivo", { proyecto: id }),
    piece: (id: string) => viewAddress("archivo", { pieza: id }),
    board: () => viewAddress("archivo", { vista: "kanban" }),
    calendar: () => viewAddress("archivo", { vista: "calendario" }),
    search: (text: string) => viewAddress("archivo", { vista: "buscar", busca: text }),
    pieceEditing: (id: string) => viewAddress("montaje", { pieza: id }),
    // Where the film plays then.
    pieceMoment: (id: string, nanoseconds: number) =>
        viewAddress("montaje", { pieza: id, momento: (nanoseconds / 1e9).toFixed(1) }),
    // Hides there what was found in the recording: some of it, or all that the piece shows.
    pieceMasking: (id: string, findings: string[]) =>
        viewAddress("montaje", { pieza: id, tapar: findings.length === 1 ? findings[0] : "todo" }),
    pieceReview: (id: string) => viewAddress("revision", { pieza: id }),
    publication: (id: string) => viewAddress("publicaciones", { pieza: id }),
    script: (id: string) => viewAddress("escritorio", { guion: id }),
    recordScript: (id: string) => viewAddress("plato", { guion: id, preparar: "1" }),
    recording: (id: string) => viewAddress("montaje", { sesion: id }),
    // Where it is said in its text.
    recordingMoment: (id: string, nanoseconds: number) =>
        viewAddress("montaje", {
            sesion: id,
            vista: "transcripcion",
            momento: (nanoseconds / 1e9).toFixed(1),
        }),
    // One that hasn't ended.
    runningRecording: (id: string) => viewAddress("plato", { sesion: id }),
    idea: (id: string) => viewAddress("ideas", { idea: id }),
    source: (id: string) => viewAddress("revision", { fuente: id }),
    guardian: () => viewAddress("revision", { vista: "guardian" }),
    claim: (id: string) => viewAddress("revision", { afirmacion: id }),
    deck: (id: string) => viewAddress("laminas", { mazo: id }),
    profile: (section: string) => viewAddress("perfil", { seccion: section }),
    settings: (section: string) => viewAddress("ajustes", { seccion: section }),
};

// As texts name them.
export const settingsPlaces = {
    "Ajustes › Vellamor Cloud": addresses.settings("cloud"),
    "Ajustes › Transcripción": addresses.settings("modelos"),
    "Ajustes › Privacidad y red": addresses.settings("privacidad"),
    "Ajustes › Otros proveedores": addresses.settings("proveedores"),
    "Ajustes › Diagnóstico": addresses.settings("diagnostico"),
};
