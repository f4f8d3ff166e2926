import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { ConflictDisclosure, Script, SourceRecord } from "../ui/src/api/contracts";

// Puts a script into the database of a running program, as if somebody had written it there: one scene for each list
// of passages.
export function storeScript(dataDir: string, title: string, scenes: string[][]): Script {
    const now = new Date().toISOString();
    const words = scenes.flat().join(" ").split(/\s+/).length;
    const script: Script = {
        id: randomUUID(),
        project_id: null,
        line_id: null,
        series_id: null,
        title,
        kind: "SCRIPT",
        audience: "GENERAL_PUBLIC",
        status: "DRAFT",
        scenes: scenes.map((passages, index) => ({
            id: randomUUID(),
            title: `Parte ${index + 1}`,
            blocks: passages.map((text) => ({
                id: randomUUID(),
                kind: "FREE",
                text,
                claim_ids: [],
                source_ids: [],
                pause_ms: null,
                pronunciation: [],
            })),
            estimated_seconds: 0,
            notes: `Contar lo de la parte ${index + 1}`,
        })),
        editor_state: null,
        variant_of: null,
        version: 1,
        estimated_seconds: (words / 140) * 60,
        word_count: words,
        created_at: now,
        updated_at: now,
    };
    insert(dataDir, "scripts", { id: script.id, status: script.status, data: JSON.stringify(script) });
    return script;
}

// As if somebody had written so many others after it.
export function writeOthers(dataDir: string, { id }: Script, count: number) {
    run(
        dataDir,
        `INSERT INTO scripts (id, status, data, created_at, updated_at)
        SELECT 'otro-' || value, status, json_set(data, '$.id', 'otro-' || value, '$.title', 'Otro ' || value),
            created_at, '2099-01-01T00:00:00.000Z'
        FROM scripts, generate_series(1, ${count}) WHERE id = '${id}'`,
    );
}

// Puts a source into the library, as if a provider had been asked for it.
export function storeSource(dataDir: string, title: string, family: string): SourceRecord {
    const now = new Date().toISOString();
    const source: SourceRecord = {
        id: randomUUID(),
        provider: "PUBMED",
        confirmed_by: ["CROSSREF"],
        title,
        authors: [{ family, given: "Ana", orcid: null }],
        journal: "Revista Ejemplo",
        year: 2024,
        volume: "12",
        issue: "3",
        pages: "101-110",
        doi: `10.1000/${randomUUID().slice(0, 8)}`,
        pmid: null,
        pmcid: null,
        openalex_id: null,
        canonical_url: "https://ejemplo.org/articulo",
        abstract_text: null,
        publication_types: [],
        evidence_type: "OBSERVATIONAL",
        text_availability: "ABSTRACT",
        license: null,
        notices: [],
        validation_status: "VALIDATED",
        validation_level: "EXISTENCE_METADATA",
        retrieved_at: now,
        last_checked_at: now,
        version: 1,
        language: "es",
        funders: [],
    };
    insert(dataDir, "sources", { id: source.id, data: JSON.stringify(source) });
    return source;
}

// As if somebody had declared an interest in a topic.
export function storeInterest(dataDir: string, identity: string, topic: string) {
    const now = new Date().toISOString();
    const interest: ConflictDisclosure = {
        id: randomUUID(),
        identity_id: identity,
        entity: "Laboratorios Ejemplo",
        relationship: "Asesoría",
        products: [],
        topics: [topic],
        period_start: null,
        period_end: null,
        statement: "Asesoro a Laboratorios Ejemplo",
        sponsored_content: false,
        created_at: now,
        updated_at: now,
    };
    insert(dataDir, "conflicts", {
        id: interest.id,
        identity_id: identity,
        data: JSON.stringify(interest),
    });
}

// As if the piece had been recorded with the script.
export function giveScript(dataDir: string, piece: string, script: string) {
    run(dataDir, `UPDATE content_pieces SET script_id = '${script}' WHERE id = '${piece}'`);
}

function insert(dataDir: string, table: string, columns: Record<string, string>) {
    const now = new Date().toISOString();
    const row = { ...columns, created_at: now, updated_at: now };
    const values = Object.values(row).map((value) => `'${value.replaceAll("'", "''")}'`);
    run(dataDir, `INSERT INTO ${table} (${Object.keys(row)}) VALUES (${values})`);
}

function run(dataDir: string, statement: string) {
    execFileSync("sqlite3", [join(dataDir, "vellamor.sqlite")], { input: `.timeout 5000\n${statement};` });
}
