import { spawn } from "node:child_process";
import { once } from "node:events";
import { resolve } from "node:path";
import { createInterface } from "node:readline";
import { afterAll, beforeAll } from "vitest";
import { Backend } from "./backend";
import { closeBrowser } from "./browser";

type Service = "PUBMED" | "CROSSREF" | "OPENALEX" | "ORCID";
// A work without a number of a service is unknown to it.
type Work = {
    title: string;
    doi?: string;
    pmid?: string;
    openalex_id?: string;
    abstract_text?: string;
    is_retracted?: boolean;
};
// One of the MeSH thesaurus: "D001249", "Asthma".
type Heading = { ui: string; name: string; scope_note?: string; entry_terms?: string[] };

// Plays PubMed, Crossref, OpenAlex and ORCID on this machine (src/domain/services/literature_fixture.h).
export class Literature {
    private constructor(
        private readonly process: ReturnType<typeof spawn>,
        private readonly lines: AsyncIterator<string>,
        readonly addresses: Record<string, string>,
    ) {}

    // For a backend that was started with VELLAMOR_EGRESS_ALLOW_LOOPBACK.
    static async start(backend: Backend) {
        const child = spawn(resolve(import.meta.dirname, "../build/test/literature"), {
            stdio: ["pipe", "pipe", "inherit"],
        });
        process.once("exit", () => child.kill());
        const lines = createInterface(child.stdout)[Symbol.asyncIterator]();
        const addresses = JSON.parse((await lines.next()).value ?? "");
        await backend.call("evidence.dev_endpoints", addresses);
        return new Literature(child, lines, addresses);
    }

    private async tell(order: object) {
        this.process.stdin?.write(`${JSON.stringify(order)}\n`);
        const { value: answer } = await this.lines.next();
        if (answer !== "ok") throw new Error(answer);
    }

    // One with the same title takes the place of the old one.
    add(record: Work | Heading) {
        return this.tell(record);
    }

    // With a status other than 200, the service refuses what it is asked.
    set(service: Service, mood: { status?: number; delay_ms?: number }) {
        return this.tell({ service, mood });
    }

    async stop() {
        const ended = once(this.process, "exit");
        this.process.stdin?.end();
        await ended;
    }
}

export let backend: Backend;
export let literature: Literature;

// For a whole file of tests in the browser: a program, and the services that it asks.
export function playLiterature() {
    beforeAll(async () => {
        backend = await Backend.start({ environment: { VELLAMOR_EGRESS_ALLOW_LOOPBACK: "1" } });
        literature = await Literature.start(backend);
    });
    afterAll(async () => {
        await closeBrowser();
        await literature.stop();
        await backend.stop();
    });
}

// A work that the services know, in the author's library.
export async function keepWork(work: Work & { doi: string }) {
    await literature.add(work);
    return backend.call("evidence.source_resolve", { identifier: work.doi });
}
