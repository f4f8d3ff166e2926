import { type ComponentType, lazy, Suspense, useEffect } from "react";
import { Route, Routes, useLocation } from "react-router";
import { isInWebview } from "../api/connection";
import { Empty } from "../kit/Page";
import { Spinner } from "../kit/Progress";
import { OnboardingGate } from "./OnboardingGate";
import { ViewBoundary } from "./ViewBoundary";

// Every folder of views/ is a view, loaded when its address /FOLDER is first shown. The kit is for developers.
const chunks = import.meta.glob<{ default: ComponentType }>("../views/*/index.tsx");
const views = Object.entries(chunks)
    .map(([file, load]) => ({ name: file.split("/").at(-2) ?? "", load, View: lazy(load) }))
    .filter(({ name }) => name !== "kit" || !isInWebview);

const HOME = "inicio";

// Loads the code of a view that is likely to be opened next.
export function preloadView(path: string) {
    const name = path.slice(1) || HOME;
    void views.find((view) => view.name === name)?.load();
}

function Unknown() {
    return (
        <Empty
            isPage
            icon="search"
            title="Esta ruta no existe"
            body="Vuelve a Inicio o usa la búsqueda (Ctrl + K) para encontrar lo que necesitas."
        />
    );
}

// Moves the focus into a view that somebody went to, so that the keys scroll it and Tab goes on from there.
function Arrival() {
    useEffect(() => {
        const view = document.getElementById("contenido");
        if (view?.contains(document.activeElement)) return;
        (view?.querySelector<HTMLElement>(".vm-page__body") ?? view)?.focus();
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
                    {views.map(({ name, View }) =>
                        name === HOME ? (
                            <Route
                                key={name}
                                index
                                element={
                                    <OnboardingGate>
                                        <View />
                                    </OnboardingGate>
                                }
                            />
                        ) : (
                            <Route key={name} path={`${name}/*`} element={<View />} />
                        ),
                    )}
                    <Route path="*" element={<Unknown />} />
                </Routes>
                {!isFirstPage && <Arrival />}
            </ViewBoundary>
        </Suspense>
    );
}
