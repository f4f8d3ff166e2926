// What the interface shows for the codes of the backend's records. A code that a table lacks is shown as it is.
export function labelOf(table: Readonly<Record<string, string>>, code: string) {
    return table[code] ?? code;
}

export const optionsOf = <Code extends string>(table: Readonly<Record<Code, string>>) =>
    (Object.entries(table) as [Code, string][]).map(([value, label]) => ({ value, label }));
