// Joins class names, leaving out those that do not apply.
export function names(...all: (string | false | null | undefined)[]) {
    return all.filter(Boolean).join(" ");
}
