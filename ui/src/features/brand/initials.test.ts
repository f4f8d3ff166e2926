import { expect, test } from "vitest";
import cases from "../../../../src/brand/logos/initials_cases.json";
import { initialsOf } from "./initials";

test.each(cases)("initials of $name", ({ name, initials }) => expect(initialsOf(name)).toBe(initials));
