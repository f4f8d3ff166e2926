import { expect, test } from "vitest";
import { numberComplaint, readNumber } from "./numbers";

test.each([
    ["12,5", 12.5],
    ["12.5", 12.5],
    ["0.125", 0.125],
    ["1234.567", 1234.567],
    ["1.234,5", 1234.5],
    ["1,234.5", 1234.5],
    ["1.234.567", 1234567],
    ["12 500", 12500],
    ["−3", -3],
    [",5", 0.5],
    ["12.500", null],
    ["1.23,4", null],
    ["12.34.5", null],
    ["5 %", null],
    ["1 2", null],
    ["", null],
    ["1e3", null],
])("%s is read as %s", (text, number) => {
    expect(readNumber(text)).toBe(number);
});

test.each([
    ["12.500", {}, "¿12500 o 12,5? Escríbelo sin punto."],
    ["−12.500", {}, "¿12500 o 12,5? Escríbelo sin punto."],
    ["quince", { min: 1 }, "Escribe un número."],
    ["0,5", { min: 1, max: 2.5 }, "Entre 1 y 2,5."],
    ["0", { min: 1 }, "Como mínimo, 1."],
    ["3", { max: 2 }, "Como máximo, 2."],
    ["1,5", { min: 1, isWhole: true }, "Escribe un número entero."],
    ["1,5", { min: 1, max: 2 }, false],
])("of %s is said what is wrong with it", (text, range, complaint) => {
    expect(numberComplaint(text, range)).toBe(complaint);
});
