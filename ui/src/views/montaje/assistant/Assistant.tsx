import { useLayoutEffect, useRef } from "react";
import { Button, IconButton } from "../../../kit/Button";
import { Notice } from "../../../kit/Notice";
import { Spinner } from "../../../kit/Progress";
import type { PlayerControl } from "../../../kit/playerControl";
import { SidePanel } from "../../../kit/SplitPane";
import { useKeptScroll } from "../../../kit/useKeptScroll";
import type { OpenList } from "../editing/openList";
import { useHandedFocus } from "../inspector/handFocus";
import { Result } from "./Result";
import type { AssistantState } from "./useAssistant";
import "./assistant.css";

type Props = {
    open: OpenList;
    player: PlayerControl;
    assistant: AssistantState;
    onClose: () => void;
};

// Proposes edits, on which the user decides. What starts it stays in sight; the rest scrolls.
export function Assistant({ open, player, assistant, onClose }: Props) {
    const { work, isBusy, unavailable, result, askAi, askRules, cancel } = assistant;
    const panel = useRef<HTMLDivElement>(null);
    const scroller = useRef<HTMLDivElement>(null);
    const news = useRef<HTMLDivElement>(null);
    const told = useRef(unavailable ?? result);
    useHandedFocus(panel);
    useKeptScroll(scroller, `asistente ${open.list.id}`);
    useLayoutEffect(() => {
        const now = unavailable ?? result;
        if (now && now !== told.current) news.current?.scrollIntoView();
        told.current = now;
    }, [unavailable, result]);

    return (
        <div className="assistant" ref={panel}>
            <SidePanel
                title="Asistente de montaje"
                flush
                actions={<IconButton size="sm" icon="x" label="Cerrar el asistente" onClick={onClose} />}
            >
                <div className="assistant__ask">
                    <Button
                        size="sm"
                        variant="primary"
                        busy={work?.kind === "ia"}
                        disabled={isBusy}
                        onClick={askAi}
                    >
                        Proponer con IA
                    </Button>
                    <Button size="sm" busy={work?.kind === "reglas"} disabled={isBusy} onClick={askRules}>
                        Proponer sin conexión
                    </Button>
                </div>
                {work && (
                    <div className="assistant__work">
                        <Spinner
                            label={
                                work.kind === "ia"
                                    ? "Preparando la petición y esperando la respuesta…"
                                    : "Analizando la pieza en este equipo…"
                            }
                        />
                        <Button size="sm" onClick={cancel}>
                            Cancelar
                        </Button>
                    </div>
                )}
                <div className="assistant__scroll" ref={scroller}>
                    <Notice
                        role="none"
                        title="Son propuestas, tú decides"
                        body="El asistente no ve la imagen: trabaja con lo que se dice (y, en tutoriales, con el texto leído en la pantalla en este equipo y los clics). Nada cambia hasta que aceptas, y todo se puede deshacer."
                    />
                    <p className="assistant__hint">
                        Con IA se envía solo texto (transcripción, guion, fuentes vinculadas) tras
                        enseñártelo. Sin conexión se usan reglas de este equipo: propone menos y no envía
                        nada.
                    </p>
                    <div className="assistant__news" ref={news}>
                        {unavailable && (
                            <Notice
                                tone="warn"
                                title="El asistente con IA no está disponible"
                                body={unavailable}
                                action={
                                    <Button size="sm" disabled={isBusy} onClick={askRules}>
                                        Usar el modo sin conexión
                                    </Button>
                                }
                            />
                        )}
                        {result && <Result {...{ open, player, assistant, result }} />}
                    </div>
                </div>
            </SidePanel>
        </div>
    );
}
