import {
    type CSSProperties,
    type KeyboardEvent,
    type PointerEvent,
    useEffect,
    useRef,
    useState,
} from "react";
import { Away } from "./Away";
import { Button, IconButton } from "./Button";
import { formatDuration } from "./format";
import { areLettersOn } from "./letters";
import { Menu } from "./Menu";
import { Notice } from "./Notice";
import { names } from "./names";
import { type PlayerControl, usePlayerState } from "./playerControl";
import "./player.css";

type TimeProps = { player: PlayerControl; tenths?: boolean };

// Follows the player by itself, since the rest of the page need not be drawn for every picture.
export function PlayerTime({ player, tenths }: TimeProps) {
    const text = useRef<HTMLSpanElement>(null);
    useEffect(
        () =>
            player.follow((now) => {
                if (text.current)
                    text.current.textContent = formatDuration(player.shownTime(now), { tenths });
            }),
        [player, tenths],
    );
    return <span ref={text} className="mono" />;
}

function Scrubber({ player }: { player: PlayerControl }) {
    const bar = useRef<HTMLDivElement>(null);
    const { duration: whole, start, end } = usePlayerState(player);
    const duration = player.shownTime(whole);
    useEffect(
        () =>
            player.follow((now) => {
                const element = bar.current;
                if (!element) return;
                const shown = player.shownTime(now);
                for (const part of element.querySelectorAll<HTMLElement>("[data-moving]"))
                    part.style.setProperty("--share", String(duration ? shown / duration : 0));
                element.setAttribute("aria-valuenow", String(Math.round(shown / 1_000_000)));
                element.setAttribute("aria-valuetext", formatDuration(shown));
            }),
        [player, duration],
    );

    function seek(event: PointerEvent<HTMLElement>) {
        if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
        const { left, width } = event.currentTarget.getBoundingClientRect();
        player.seek(player.momentOf(((event.clientX - left) / width) * duration));
    }

    function onKeyDown(event: KeyboardEvent) {
        const second = 1_000_000_000;
        const now = player.shownTime(player.now);
        const target = {
            ArrowLeft: now - second,
            ArrowRight: now + second,
            PageUp: now + 10 * second,
            PageDown: now - 10 * second,
            Home: 0,
            End: duration,
        }[event.key];
        if (target === undefined) return;
        event.preventDefault();
        event.stopPropagation();
        player.seek(player.momentOf(target));
    }

    const share = (time: number) => (duration ? player.shownTime(time) / duration : 0);
    const marks = { "--from": share(start ?? 0), "--to": share(end ?? whole) } as CSSProperties;
    return (
        <div
            ref={bar}
            role="slider"
            tabIndex={0}
            aria-label="Posición"
            aria-valuemin={0}
            aria-valuemax={Math.round(duration / 1_000_000)}
            aria-valuenow={0}
            className="vm-scrubber"
            onPointerDown={(event) => {
                event.currentTarget.setPointerCapture(event.pointerId);
                seek(event);
            }}
            onPointerMove={seek}
            onKeyDown={onKeyDown}
        >
            <span
                className="vm-scrubber__whole"
                data-marked={start !== null || end !== null || undefined}
                style={marks}
            />
            <span className="vm-scrubber__played" data-moving />
            <span className="vm-scrubber__now" data-moving />
        </div>
    );
}

const speeds = [0.5, 0.75, 1, 1.25, 1.5, 2];

type ControlsProps = { player: PlayerControl; marks?: boolean };

export function PlayerControls({ player, marks }: ControlsProps) {
    const { isPlaying, isMuted, isReady, duration, speed } = usePlayerState(player);
    return (
        <div className="vm-player__controls">
            <IconButton
                icon={isPlaying ? "pause" : "play"}
                label={isPlaying ? "Pausar" : "Reproducir"}
                shortcut="Espacio"
                disabled={!isReady}
                onClick={() => player.toggle()}
            />
            <IconButton
                icon="chevronLeft"
                label="Fotograma anterior"
                shortcut="←"
                disabled={!isReady}
                onClick={() => player.step(-1)}
            />
            <IconButton
                icon="chevronRight"
                label="Fotograma siguiente"
                shortcut="→"
                disabled={!isReady}
                onClick={() => player.step(1)}
            />
            <span className="vm-player__time">
                <PlayerTime player={player} tenths />{" "}
                <span className="muted">/ {formatDuration(player.shownTime(duration))}</span>
            </span>
            <Scrubber player={player} />
            {marks && (
                <>
                    <IconButton
                        icon="markStart"
                        label="Marcar la entrada"
                        shortcut="I"
                        disabled={!isReady}
                        onClick={() => player.markStart()}
                    />
                    <IconButton
                        icon="markEnd"
                        label="Marcar la salida"
                        shortcut="O"
                        disabled={!isReady}
                        onClick={() => player.markEnd()}
                    />
                </>
            )}
            <Menu
                label="Velocidad"
                align="end"
                button={
                    <button type="button" className="vm-btn vm-btn--ghost vm-btn--sm" disabled={!isReady}>
                        {String(Math.abs(speed)).replace(".", ",")}×
                        <span className="sr-only"> Velocidad</span>
                    </button>
                }
                items={speeds.map((value) => ({
                    label: `${String(value).replace(".", ",")}×`,
                    checked: value === speed,
                    run: () => player.setSpeed(value),
                }))}
            />
            <IconButton
                icon={isMuted ? "volumeOff" : "volume"}
                label={isMuted ? "Activar el sonido" : "Silenciar"}
                disabled={!isReady}
                onClick={() => player.mute(!isMuted)}
            />
        </div>
    );
}

// The keys of an editing desk. Views that declare them as commands of their own call the player themselves.
function work(player: PlayerControl, event: KeyboardEvent) {
    const actions: Record<string, () => void> = {
        " ": () => player.toggle(),
        k: () => player.pause(),
        l: () => player.shuttle(1),
        j: () => player.shuttle(-1),
        i: () => player.markStart(),
        o: () => player.markEnd(),
        ArrowLeft: () => player.step(event.shiftKey ? -10 : -1),
        ArrowRight: () => player.step(event.shiftKey ? 10 : 1),
    };
    const target = event.target as Element;
    const isOnButton = target.matches("button") && [" ", "Enter"].includes(event.key);
    const isForMenu =
        event.defaultPrevented || document.querySelector("[popover=auto]:popover-open") !== null;
    const isOff = event.key.length === 1 && event.key !== " " && !areLettersOn();
    const action = actions[event.key.length === 1 ? event.key.toLowerCase() : event.key];
    if (!action || event.ctrlKey || event.altKey || event.metaKey) return;
    if (isOnButton || isForMenu || isOff) return;
    event.preventDefault();
    event.stopPropagation();
    action();
}

type Props = {
    player: PlayerControl;
    // An address from mediaUrl.
    src: string | null;
    label: string;
    isSoundOnly?: boolean;
    marks?: boolean;
    // What lies over the picture.
    children?: React.ReactNode;
};

// Where the film of such an address lies.
const placeOf = (src: string) => new URL(src, window.location.href).searchParams.get("path") ?? "";

const canBeFound = (src: string) =>
    fetch(src, { method: "HEAD" }).then(
        ({ ok }) => ok,
        () => false,
    );

// A film that is away is played once it is back. One that is there and can't be played is damaged.
function Failed({ src, onRetry }: { src: string; onRetry: () => void }) {
    const [isThere, setIsThere] = useState<boolean | null>(null);
    useEffect(() => {
        let isWanted = true;
        void canBeFound(src).then((found) => isWanted && setIsThere(found));
        return () => {
            isWanted = false;
        };
    }, [src]);
    const title = "Esta grabación no se puede reproducir";
    if (isThere === null) return null;
    if (!isThere)
        return (
            <Away
                title={title}
                place={placeOf(src)}
                look={async () => (await canBeFound(src)) && onRetry()}
            />
        );
    return (
        <Notice
            tone="warn"
            title={title}
            body={`El archivo está en su sitio, pero no se puede leer: puede estar dañado. ${placeOf(src)}`}
            action={
                <Button size="sm" icon="refresh" onClick={onRetry}>
                    Reintentar
                </Button>
            }
        />
    );
}

// The one player for every recording that the program shows.
export function Player({ player, src, label, isSoundOnly, marks, children }: Props) {
    const media = useRef<HTMLVideoElement>(null);
    const { hasFailed } = usePlayerState(player);
    const [attempt, setAttempt] = useState(0);
    useEffect(() => {
        player.attach(media.current);
        return () => player.attach(null);
    }, [player]);
    // Taken from the element when the player goes: the program's window would keep the film and its threads.
    // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt loads the same film
    useEffect(() => {
        const element = media.current;
        if (!element || !src) return;
        element.src = src;
        return () => {
            element.removeAttribute("src");
            element.load();
        };
    }, [src, attempt]);
    return (
        <div role="group" aria-label={label} className="vm-player" onKeyDown={(event) => work(player, event)}>
            <div className={names("vm-player__picture", isSoundOnly && "vm-player__picture--none")}>
                {/* biome-ignore lint/a11y/useMediaCaption: recordings of the user's own have none yet */}
                <video ref={media} preload="metadata" playsInline onClick={() => player.toggle()} />
                {children}
                {hasFailed && src && <Failed src={src} onRetry={() => setAttempt(attempt + 1)} />}
            </div>
            <PlayerControls player={player} marks={marks} />
        </div>
    );
}
