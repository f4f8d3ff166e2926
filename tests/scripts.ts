import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { Script } from "../ui/src/api/contracts";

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
    const text = (value: string) => `'${value.replaceAll("'", "''")}'`;
    const values = [script.id, script.status, JSON.stringify(script), now, now].map(text).join(", ");
    execFileSync("sqlite3", [join(dataDir, "vellamor.sqlite")], {
        input: `.timeout 5000\nINSERT INTO scripts (id, status, data, created_at, updated_at) VALUES (${values});`,
    });
    return script;
}
