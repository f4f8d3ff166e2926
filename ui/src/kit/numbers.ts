// "12.500" may be twelve and a half. "0.125" and "1234.567" can only be decimals.
const AMBIGUOUS = /^[-+]?[1-9]\d{0,2}\.\d{3}$/;
const PLAIN = /^(\d+[.,]?\d*|[.,]\d+)$/;
// Groups of three, all parted by the same sign, and decimals behind another.
const GROUPED = /^(\d{1,3}(?:([.,\s])\d{3})(?:\2\d{3})*)(?:(?!\2)[.,](\d+))?$/;

// A number as it is typed in Spanish. Nothing when it can't be read, or may mean two things: a wrong figure must never
// look right.
export function readNumber(text: string): number | null {
    const [, sign, digits] = /^([-+−]?)(.*)$/.exec(text.trim()) ?? [];
    const size = readDigits(digits);
    return size === null || AMBIGUOUS.test(digits) ? null : sign && sign !== "+" ? -size : size;
}

function readDigits(digits: string) {
    if (PLAIN.test(digits)) return Number(digits.replace(",", "."));
    const [, whole, , decimals = ""] = GROUPED.exec(digits) ?? [];
    return whole ? Number(`${whole.replace(/\D/g, "")}.${decimals}`) : null;
}

// What is wrong with a text that is no number.
export function numberComplaint(text: string) {
    if (!AMBIGUOUS.test(text.trim())) return "Escribe un número.";
    return `¿${text.trim().replace(".", "")} o ${writeNumber(Number(text))}? Escríbelo sin punto.`;
}

export const writeNumber = (value: number) => String(value).replace(".", ",");
