import { once } from "node:events";
import { createServer, type IncomingHttpHeaders, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { text as read } from "node:stream/consumers";

// The text may depend on what was sent. It comes after some seconds, or after whatever the test does meanwhile.
type Answer = {
    text?: string | ((body: string) => string);
    status?: number;
    seconds?: number;
    after?: Promise<void>;
};

const replies = {
    completions: (text: string) => ({
        choices: [{ message: { content: text }, finish_reason: "stop" }],
        usage: { prompt_tokens: 21, completion_tokens: 3 },
    }),
    messages: (text: string) => ({
        content: [{ type: "text", text }],
        stop_reason: "end_turn",
        usage: { input_tokens: 21, output_tokens: 3 },
    }),
    transcriptions: (text: string) => ({ segments: [{ start: 0, end: 5, text }] }),
};

function kindOf(path: string) {
    const last = path.slice(path.lastIndexOf("/") + 1);
    return last === "messages" || last === "transcriptions" ? last : "completions";
}

// Stands in for an AI service on this machine: Vellamor Cloud, a server of chat completions or Anthropic, by the address
// that it is asked at. The backend needs VELLAMOR_EGRESS_ALLOW_LOOPBACK to reach it.
export class AiProvider {
    readonly received: { path: string; headers: IncomingHttpHeaders; body: string }[] = [];
    // What it says from now on.
    answer: Answer = {};

    private constructor(private readonly server: Server) {}

    static async start() {
        const server = createServer();
        const provider = new AiProvider(server);
        server.on("request", async (request, response) => {
            const path = request.url ?? "";
            const { text = "OK", status = 200, seconds = 0, after } = provider.answer;
            const body = await read(request);
            provider.received.push({ path, headers: request.headers, body });
            await new Promise((resume) => setTimeout(resume, seconds * 1000));
            await after;
            response.writeHead(status, { "content-type": "application/json" });
            const said = typeof text === "string" ? text : text(body);
            response.end(JSON.stringify(status === 200 ? replies[kindOf(path)](said) : {}));
        });
        server.listen(0, "127.0.0.1");
        await once(server, "listening");
        return provider;
    }

    get url() {
        return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
    }

    async stop() {
        this.server.closeAllConnections();
        this.server.close();
        await once(this.server, "close");
    }
}
