import { Component, type ReactNode } from "react";
import { Button } from "../kit/Button";
import { Empty } from "../kit/Page";

// A view that breaks, or whose code does not load, leaves the rest of the program usable.
export class ViewBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
    override state = { failed: false };

    static getDerivedStateFromError() {
        return { failed: true };
    }

    override render() {
        if (!this.state.failed) return this.props.children;
        return (
            <Empty
                isPage
                icon="triangle"
                title="Esta vista no se ha podido mostrar"
                body="Lo que ya estaba guardado sigue a salvo en este equipo."
                action={<Button onClick={() => window.location.reload()}>Volver a abrir</Button>}
            />
        );
    }
}
