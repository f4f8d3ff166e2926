// "12.500" may be twelve and a half. "0.125" and "1234.567" can only be decimals.
const AMBIGUOUS = /^[1-9]\d{0,2}\.\d{3}$/;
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

type Range = { min?: number; max?: number; isWhole?: boolean };

// What is wrong with a text that is no number, or none of those that are taken.
export function numberComplaint(text: string, { min, max, isWhole }: Range = {}) {
    const number = readNumber(text);
    if (number === null) {
        const [, digits] = /^[-+−]?(.*)$/.exec(text.trim()) ?? [];
        if (!AMBIGUOUS.test(digits)) return "Escribe un número.";
        return `¿${digits.replace(".", "")} o ${writeNumber(Number(digits))}? Escríbelo sin punto.`;
    }
    if (min !== undefined && max !== undefined && (number < min || number > max))
        return `Entre ${writeNumber(min)} y ${writeNumber(max)}.`;
    if (min !== undefined && number < min) return `Como mínimo, ${writeNumber(min)}.`;
    if (max !== undefined && number > max) return `Como máximo, ${writeNumber(max)}.`;
    return isWhole === true && !Number.isInteger(number) && "Escribe un número entero.";
}

export const writeNumber = (value: number) => String(value).replace(".", ",");
