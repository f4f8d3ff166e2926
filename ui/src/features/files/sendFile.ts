import type { UploadCommitArgs, UploadTicket } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { toBase64 } from "./base64";

// A multiple of three, so that only the last chunk needs filling up.
const MOST_CHUNK_BYTES = 720 * 1024;

type Upload<Answer> = {
    // Of the methods that take the chunks.
    area: "slides" | "brand";
    begin: () => Promise<UploadTicket>;
    commit: (args: UploadCommitArgs) => Promise<Answer>;
};

async function hashOf(content: Blob) {
    const digest = await crypto.subtle.digest("SHA-256", await content.arrayBuffer());
    return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, "0")).join("");
}

// Hands a file to the backend, one chunk after another, and gives what the backend makes of it.
export async function sendFile<Answer>(content: Blob, { area, begin, commit }: Upload<Answer>) {
    const { upload_id, max_chunk_bytes } = await begin();
    const size = Math.min(max_chunk_bytes, MOST_CHUNK_BYTES);
    try {
        for (let index = 0; index * size < content.size; index++) {
            const chunk = content.slice(index * size, (index + 1) * size);
            await rpc(`${area}.upload_chunk`, { upload_id, index, data_b64: await toBase64(chunk) });
        }
    } catch (failure) {
        await rpc(`${area}.upload_abort`, { upload_id }).catch(() => {});
        throw failure;
    }
    return commit({ upload_id, sha256: await hashOf(content) });
}
