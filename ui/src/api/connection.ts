// Where the page finds the program that serves it.

// The bridge that the program's window puts into the page before any of its scripts run. It carries the same
// texts as the development server's address /rpc/TOKEN; events arrive as window events "vellamor://event",
// whose detail is the event.
export type Bridge = {
    call(request: string): Promise<string>;
    // Shows the page so many times as large as usual, as browsers do by themselves.
    enlarge(times: number): void;
    // Lets a screen reader read it aloud.
    say(text: string): void;
};

declare global {
    interface Window {
        vellamor?: Bridge;
    }
}

export const bridge = globalThis.window?.vellamor;
export const isInWebview = bridge !== undefined;

// In a browser, addresses are relative to the page, and the development server wrote its token into it.
const connection = {
    baseUrl: "",
    token: globalThis.document?.querySelector<HTMLMetaElement>("meta[name=vellamor-token]")?.content ?? "",
};

export function configureConnection(baseUrl: string | null, token: string) {
    connection.baseUrl = isInWebview ? (baseUrl ?? "") : "";
    connection.token = token;
}

export function localUrl(route: "rpc" | "events" | "media" | "preview") {
    return `${connection.baseUrl}/${route}/${connection.token}`;
}

// Whoever plays it sets preload="metadata" and calls play() once that has loaded: otherwise the window copies the whole
// recording to /var/tmp while it plays.
export function mediaUrl(path: string) {
    return `${localUrl("media")}?path=${encodeURIComponent(path)}`;
}

// The live picture of this moment.
export function previewFrameUrl(id: string) {
    return `${localUrl("preview")}/${encodeURIComponent(id)}/frame`;
}
