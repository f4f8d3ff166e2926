import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import type { PieceKind } from "../ui/src/api/contracts";
import { openPage } from "./browser";
import { backend, keepWork, playLiterature } from "./literature";
import { giveScript, storeScript } from "./scripts";

let page: Page;
playLiterature();
beforeAll(async () => {
    page = await openPage(backend, "/revision");
});

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });

const effects = [
    ["Caminar a diario reduce la tensión arterial.", "Walking every day lowered blood pressure."],
    ["El tabaco aumenta el riesgo de infarto.", "Smoking increased the risk of infarction."],
    ["La fruta entera reduce el riesgo de ictus.", "Whole fruit reduced the risk of stroke."],
    ["El alcohol aumenta el riesgo de cáncer de mama.", "Alcohol increased the risk of breast cancer."],
    ["Dormir bien mejora la memoria.", "Sleeping well improved memory."],
    ["La sal aumenta la tensión arterial.", "Salt increased blood pressure."],
    ["El café reduce el riesgo de diabetes.", "Coffee reduced the risk of diabetes."],
    ["Nadar reduce el dolor de espalda.", "Swimming reduced back pain."],
    ["La fibra reduce el colesterol.", "Fibre reduced cholesterol."],
];

// Nine sentences, each with its study and the passage that says it.
async function writeScript() {
    const script = storeScript(
        backend.dataDir,
        "Hábitos",
        effects.map(([sentence]) => [sentence]),
    );
    for (const claim of await backend.call("evidence.claims_extract", { script_id: script.id })) {
        const place = effects.findIndex(([sentence]) => sentence === claim.text);
        const quote = effects[place][1];
        const study = await keepWork({
            title: `Randomized trial: ${quote}`,
            doi: `10.1000/${place}`,
            abstract_text: quote,
        });
        await backend.call("evidence.claim_link", {
            claim_id: claim.id,
            source_id: study.id,
            relation: "SUPPORTS",
            quote,
        });
    }
    return script.id;
}

// In which somebody says the script, a second for each sentence.
async function record() {
    const session = await backend.call("media.dev_fixture_session", { seconds: 9 });
    const [transcript] = await backend.call("store.transcripts", { key: "session_id", value: session.id });
    const segments = effects.map(([text], index) => {
        const start_ns = index * 1e9;
        const words = text.split(" ").map((word, place, { length }) => ({
            text: word,
            start_ns: start_ns + Math.round((place * 0.9e9) / length),
            end_ns: start_ns + Math.round(((place + 1) * 0.9e9) / length),
            probability: 1,
        }));
        return { id: "", start_ns, end_ns: start_ns + 0.9e9, text, words, edited: false, speaker: null };
    });
    await backend.call("analysis.transcript_save", { ...transcript, segments });
    return session.id;
}

test("what was confirmed in one piece takes three clicks in the next", { timeout: 240_000 }, async () => {
    const script = await writeScript();
    const session = await record();
    const film = (title: string, from: number, to: number) =>
        backend
            .call("media.edl_create", {
                session_id: session,
                range: { start_ns: from * 1e9, end_ns: to * 1e9 },
                aspect: "VERTICAL9X16",
                title,
            })
            .then(({ piece }) => {
                giveScript(backend.dataDir, piece.id, script);
                return piece.id;
            });
    const write = (kind: PieceKind) =>
        backend
            .call("editorial.publication_create", {
                kind,
                brief: "",
                title: `Texto ${kind}`,
                origin_kind: "SCRIPT",
                origin_id: script,
            })
            .then(({ piece }) => piece.id);
    const kinds: PieceKind[] = ["POST_LINKEDIN", "THREAD", "NEWSLETTER", "CAROUSEL"];
    const pieces = [
        await film("Película", 0, 9),
        await film("Primer clip", 0, 3),
        await film("Segundo clip", 4, 8),
    ];
    for (const kind of kinds) pieces.push(await write(kind));
    for (const [index, piece_id] of pieces.entries()) {
        const { claims, piece_findings: open } = await backend.call("evidence.review_piece", { piece_id });
        expect(open.filter(({ resolved }) => !resolved)).toEqual([]);
        expect(claims.length).toBe([9, 3, 4, 9, 9, 9, 9][index]);
        if (index === 0)
            for (const { id, findings } of claims) {
                for (const finding of findings.filter(({ severity }) => severity === "REVIEW"))
                    await backend.call("evidence.claim_finding_resolve", {
                        claim_id: id,
                        finding_id: finding.id,
                        resolved: true,
                        note: "Visto con el equipo.",
                    });
                await backend.call("evidence.claim_confirm", {
                    claim_id: id,
                    confirmed: true,
                    reviewer_name: "Dra. Gil",
                });
            }
        await page.goto(new URL(`/revision?pieza=${piece_id}`, backend.url).href);
        let clicks = 0;
        if (index > 0) {
            const known = page.getByRole("region", { name: "Afirmaciones que ya confirmaste" });
            await known.waitFor();
            for (const { text } of claims)
                expect(await known.getByText(text, { exact: true }).count()).toBe(1);
            await known.getByLabel("Quién confirma").fill("Dra. Gil");
            await known.getByRole("button", { name: `Confirmar las ${claims.length} aquí` }).click();
            clicks++;
            await known.waitFor({ state: "detached" });
        }
        await page.getByLabel("Quién firma la revisión").fill("Dra. Gil");
        await button("Aprobar y firmar").click();
        clicks++;
        await page.getByText("Aprobada por una persona").waitFor();
        expect(clicks).toBeLessThan(10);
    }
});
