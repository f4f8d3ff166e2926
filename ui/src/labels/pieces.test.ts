import { expect, test } from "vitest";
import { pieceStatusLabel, tellApart, visibleTags, whereToOpen } from "./pieces";

const piece = { id: "p", script_id: null, session_id: null };
const script_id = "g";

test("pieces of one name are told apart by what differs", () => {
    const made = (id: string, kind: "THREAD" | "POST_X", fields = {}) =>
        ({ id, kind, title: "Sal", audience: null, created_at: "2026-03-01T09:05:00Z", ...fields }) as const;
    const pieces = [
        made("a", "POST_X", { title: "Otra" }),
        made("b", "POST_X"),
        made("c", "THREAD", { audience: "PATIENTS" }),
        made("d", "THREAD", { audience: "PRESS" }),
        made("e", "THREAD", { audience: "PRESS" }),
    ];
    expect([...tellApart(pieces).values()]).toEqual([
        "Post de X",
        "Post de X",
        "Hilo · Pacientes",
        "Hilo · Prensa · n.º 1",
        "Hilo · Prensa · n.º 2",
    ]);
});

test.each([
    [{ kind: "CAROUSEL", status: "REVIEW", script_id }, "/publicaciones?pieza=p"],
    [{ kind: "CAROUSEL", status: "REVIEW" }, "/revision?pieza=p"],
    [{ kind: "CAROUSEL", status: "SCRIPT" }, "/laminas"],
    [{ kind: "SHORT_VIDEO_VERTICAL", status: "APPROVED", script_id }, "/revision?pieza=p"],
    [{ kind: "SHORT_VIDEO_VERTICAL", status: "EDITING", script_id, session_id: "s" }, "/montaje?pieza=p"],
    [{ kind: "SHORT_VIDEO_VERTICAL", status: "SCRIPT", script_id }, "/plato?guion=g&preparar=1"],
    [{ kind: "SCREEN_TUTORIAL", status: "PROPOSAL" }, "/archivo?pieza=p"],
    [{ kind: "SCRIPT", status: "SCRIPT", script_id }, "/escritorio?guion=g"],
    [{ kind: "THREAD", status: "PROPOSAL" }, "/archivo?pieza=p"],
] as const)("%o opens %s", (given, address) => {
    expect(whereToOpen({ ...piece, ...given }).to).toBe(address);
});

test("a text that is being written is a draft, a video has a script", () => {
    expect(pieceStatusLabel({ kind: "POST_LINKEDIN", status: "SCRIPT" })).toBe("Borrador");
    expect(pieceStatusLabel({ kind: "SHORT_VIDEO_VERTICAL", status: "SCRIPT" })).toBe("Guion");
});

test("hides the tags that the program keeps for itself", () => {
    expect(visibleTags(["sal", "clip:3", "estado-previo:SCRIPT", "efeméride:2026"])).toEqual(["sal"]);
});
