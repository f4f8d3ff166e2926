const entities: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

export const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => entities[sign]);

// "#1f4e79" as presentations write it.
export const hexOf = (colour: string) => colour.slice(1).toUpperCase();

export const HEADER = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

const SCHEMAS = "http://schemas.openxmlformats.org";
export const RELATIONS = `${SCHEMAS}/officeDocument/2006/relationships`;
export const DRAWING = `xmlns:a="${SCHEMAS}/drawingml/2006/main" xmlns:r="${RELATIONS}"`;
export const CHART = `xmlns:c="${SCHEMAS}/drawingml/2006/chart"`;
export const PRESENTATION = `xmlns:p="${SCHEMAS}/presentationml/2006/main"`;
export const SHEET = `xmlns="${SCHEMAS}/spreadsheetml/2006/main" xmlns:r="${RELATIONS}"`;
export const PACKAGE = `${SCHEMAS}/package/2006`;
