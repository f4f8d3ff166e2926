// What people put before and between their names.
const NO_NAMES = "dr dra prof profa d dña de del la las los el y e".split(" ");

// Of up to two names: "Dra. María de la Cruz" gives "MC". Empty when there is none. The backend does so too, in
// src/brand/logos/initials.h, whose initials_cases.json is for both.
export function initialsOf(name: string) {
    const words = name.match(/[\p{L}\p{N}]+/gu) ?? [];
    return words
        .filter((word) => !NO_NAMES.includes(word.toLowerCase()))
        .slice(0, 2)
        .map((word) => ([...word][0] ?? "").toUpperCase())
        .join("");
}

// Of a logo, which must have some.
export const logoInitials = (name: string) => initialsOf(name) || "M";
