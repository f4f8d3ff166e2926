import type { Audience } from "../api/contracts";

export const audiences: Record<Audience, string> = {
    GENERAL_PUBLIC: "Público general",
    PATIENTS: "Pacientes",
    RESIDENTS: "Residentes (MIR)",
    SPECIALISTS: "Especialistas",
    RESEARCHERS: "Investigadores",
    PRESS: "Prensa",
    CONGRESS: "Congreso",
};
