import { expect, test } from "vitest";
import { sectionForPath } from "./navigation";

test("every folder of views has an entry by which it is named, linked and found", () => {
    const folders = Object.keys(import.meta.glob("../views/*/index.tsx")).map((file) =>
        file.split("/").at(-2),
    );
    expect(folders).toContain("inicio");
    const unnamed = folders.filter((name) => !sectionForPath(name === "inicio" ? "/" : `/${name}`));
    expect(unnamed).toEqual([]);
});
