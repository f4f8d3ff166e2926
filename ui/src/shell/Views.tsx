import { type ComponentType, lazy, Suspense, useEffect, useLayoutEffect, useState } from "react";
import { Route, Routes, useLocation } from "react-router";
import { isInWebview } from "../api/connection";
import { type CommandGroup, provideCommandGroups } from "../hooks/commands";
import { Empty } from "../kit/Page";
import { Spinner } from "../kit/Progress";
import { say } from "../kit/say";
import { freeStyles } from "./freeStyles";
import { OnboardingGate } from "./OnboardingGate";
import { ViewBoundary } from "./ViewBoundary";

type Chunk = { default: ComponentType };

class ViewCode {
    readonly name: string;
    readonly load: () => Promise<Chunk>;
    readonly Later: ComponentType;
    Now?: ComponentType;

    constructor(file: string, load: () => Promise<Chunk>) {
        this.name = file.split("/").at(-2) ?? "";
        this.load = async () => {
            const chunk = await load();
            this.Now = chunk.default;
            return chunk;
        };
        this.Later = lazy(this.load);
    }
}

// Every folder of views/ is a view, loaded when its address /FOLDER is first shown. The kit is for developers.
const views = Object.entries(import.meta.glob<Chunk>("../views/*/index.tsx"))
    .map(([file, load]) => new ViewCode(file, load))
    .filter(({ name }) => name !== "kit" || !isInWebview);

// What each view can do stands in its file commands.ts, which only the list of shortcuts reads for all of them.
// Where its parts have their own, "commands" may stand for all of them.
type CommandFile = Record<string, CommandGroup>;
const commandFiles = import.meta.glob<CommandFile>("../views/*/commands.ts");
provideCommandGroups(async () => {
    const isShown = (file: string) => views.some(({ name }) => file.includes(`/${name}/`));
    const known = Object.entries(commandFiles).filter(([file]) => isShown(file));
    const files = await Promise.all(known.map(([, load]) => load()));
    return files.flatMap((groups) => groups.commands ?? Object.values(groups));
});

const HOME = "inicio";

// Loads the code of a view that is likely to be opened next.
export async function preloadView(path: string) {
    const name = path.slice(1) || HOME;
    await views.find((view) => view.name === name)?.load();
}

// Left to wait even for code that is there already, React would first draw the page without it.
function View({ code }: { code: ViewCode }) {
    const [Shown] = useState(() => code.Now ?? code.Later);
    return <Shown />;
}

function Unknown() {
    return (
        <Empty
            isPage
            icon="search"
            title="Esta página no existe"
            body="Vuelve a Inicio o usa la búsqueda (Ctrl + K) para encontrar lo que necesitas."
        />
    );
}

// Moves the focus into a view that somebody went to, so that the keys scroll it and Tab goes on from there.
function Arrival() {
    useLayoutEffect(freeStyles, []);
    useEffect(() => {
        const view = document.getElementById("contenido");
        const focused = document.activeElement;
        // The last view may have left it to what holds them all.
        if (focused !== view && view?.contains(focused)) return;
        const named = view?.querySelector<HTMLElement>(".vm-page__body, .vm-workspace");
        (named ?? view)?.focus();
        if (!named) say(view?.querySelector("h1")?.textContent ?? "");
    }, []);
    return null;
}

export function Views() {
    const { pathname, key } = useLocation();
    const [, first] = pathname.split("/");
    const isFirstPage = key === "default";
    return (
        // Outside the boundary, so that the last view stays until the next one is there.
        <Suspense
            fallback={
                <div className="shell-waiting">
                    <Spinner label="Cargando…" />
                </div>
            }
        >
            <ViewBoundary key={first}>
                <Routes>
                    {views.map((code) =>
                        code.name === HOME ? (
                            <Route
                                key={code.name}
                                index
                                element={
                                    <OnboardingGate>
                                        <View code={code} />
                                    </OnboardingGate>
                                }
                            />
                        ) : (
                            <Route key={code.name} path={`${code.name}/*`} element={<View code={code} />} />
                        ),
                    )}
                    <Route path="*" element={<Unknown />} />
                </Routes>
                {!isFirstPage && <Arrival />}
            </ViewBoundary>
        </Suspense>
    );
}
