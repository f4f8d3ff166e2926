import { QueryClientProvider } from "@tanstack/react-query";
import { BrowserRouter } from "react-router";
import { useShell } from "./hooks/program";
import { queries } from "./hooks/queries";
import { Notice } from "./kit/Notice";
import { Spinner } from "./kit/Progress";
import { TooltipLayer } from "./kit/Tooltip";
import { Shell } from "./shell/Shell";
import "./app.css";

export function App() {
    const isReady = useShell(({ boot }) => boot !== null);
    const error = useShell(({ bootError }) => bootError);
    if (error || !isReady)
        return (
            <main className="boot">
                <h1 className="sr-only">Vellamor</h1>
                {error ? (
                    <Notice
                        tone="warn"
                        title="Vellamor no ha podido arrancar"
                        body={error.message}
                        recovery={error.recovery}
                    />
                ) : (
                    <Spinner label="Abriendo tu estudio…" />
                )}
            </main>
        );
    return (
        <QueryClientProvider client={queries}>
            <BrowserRouter>
                <Shell />
            </BrowserRouter>
            <TooltipLayer />
        </QueryClientProvider>
    );
}
