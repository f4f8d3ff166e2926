import { RpcError } from "../api/rpc";
import { unreadIn } from "../kit/unread";

// For whatever stores, makes or exports something: fails while a field of it holds a text that could not be read. The name
// is that of FieldsOf.
export function requireRead(owner: string) {
    const unread = unreadIn(owner);
    if (unread)
        throw new RpcError({
            code: "INVALID_INPUT",
            message: `«${unread.label}»: no se entiende «${unread.text.trim()}».`,
            recovery: unread.complaint,
            retryable: false,
        });
}
