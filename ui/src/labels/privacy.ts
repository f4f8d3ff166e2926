import type { FindingResolution, PrivacyCategory, PrivacySeverity } from "../api/contracts";

export const privacySeverities: Record<PrivacySeverity, string> = {
    CRITICAL: "Crítico",
    MEDIUM: "Aviso",
    LOW: "Informativo",
};

export const privacyCategories: Record<PrivacyCategory, string> = {
    NIF_NIE: "DNI / NIE",
    PHONE: "Teléfono",
    EMAIL: "Correo electrónico",
    ADDRESS: "Dirección",
    PERSON_NAME: "Nombre de persona",
    AGE_OR_DATE: "Fecha o edad",
    MEDICAL_RECORD_NUMBER: "Número de historia clínica",
    HOSPITAL_ID: "Identificador hospitalario",
    HEALTH_CARD_NUMBER: "Tarjeta sanitaria",
    COMBINATION: "Combinación identificativa",
    OTHER: "Otro dato personal",
};

export const findingResolutions: Record<FindingResolution, string> = {
    PENDING: "Pendiente",
    DISMISSED_FALSE_POSITIVE: "No es un dato personal",
    REDACTED: "Redactado",
    ACCEPTED_RISK: "Riesgo asumido",
};

export const findingDetectors = {
    regex: "su forma",
    heuristic: "su contexto",
    ocr: "la lectura de la imagen",
    "ner-local": "un modelo local",
};

// Stands between texts that have nothing to do with each other where several are searched at once
// (TEXT_SEPARATOR in domain/services/text_scanner.h).
export const textSeparator = "\x1e";
