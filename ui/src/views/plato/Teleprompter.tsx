import { Fragment, memo, useEffect, useEffectEvent, useRef } from "react";
import { isOwnTitle } from "../../labels/scripts";
import type { PrompterSettings } from "./prompterSettings";
import { type ReadableText, sceneName } from "./readableText";
import { keepPlace, wordReached } from "./readingPlace";
import type { Layout, Scroller } from "./Scroller";

const Text = memo(function Text({ text }: { text: ReadableText }) {
    const hasTitles = text.scenes.length > 1;
    return text.scenes.map(({ id, title, blocks }, index) => (
        <Fragment key={id}>
            {(isOwnTitle(title) || (hasTitles && blocks.length > 0)) && <h2>{sceneName(text, index)}</h2>}
            {blocks.map((block) => (
                <p key={block.id} data-scene={index}>
                    {block.words.map((word, position) => (
                        // biome-ignore lint/suspicious/noArrayIndexKey: a word is its place in the text
                        <Fragment key={position}>
                            <span>{word}</span>{" "}
                        </Fragment>
                    ))}
                    {block.hasPause && <em>· pausa ·</em>}
                </p>
            ))}
        </Fragment>
    ));
});

function measure(text: HTMLElement): Layout {
    const tops = (selector: string) => [...text.querySelectorAll<HTMLElement>(selector)];
    return {
        height: text.offsetHeight,
        words: tops("span").map(({ offsetTop }) => offsetTop),
        blocks: tops("p[data-scene]").map(({ offsetTop, dataset }) => ({
            top: offsetTop,
            scene: Number(dataset.scene),
        })),
    };
}

type Props = {
    // Under which its place is remembered.
    name: string;
    text: ReadableText;
    scroller: Scroller;
    settings: PrompterSettings;
    isRunning: boolean;
    // The number of the word that was just heard, where somebody listens.
    spokenWord?: number | null;
    onScene: (scene: number) => void;
    onEnd: () => void;
};

// The text that is read aloud, over the picture. It is moved here, frame by frame, and drawn anew only when it changes.
export function Teleprompter({
    name,
    text,
    scroller,
    settings,
    isRunning,
    spokenWord,
    onScene,
    onEnd,
}: Props) {
    const moved = useRef<HTMLDivElement>(null);
    // Before the text has been measured, nobody knows where it is.
    const hasPlace = useRef(false);

    const tell = useEffectEvent((scene: number | null) => (scene === null ? onEnd() : onScene(scene)));
    useEffect(() => {
        const element = moved.current;
        if (!element) return;
        scroller.listener = {
            onMove: () => {
                element.style.transform = `translate3d(0, ${-scroller.offset}px, 0)`;
            },
            onScene: (scene) => tell(scene),
            onEnd: () => tell(null),
        };
        return () => {
            scroller.listener = null;
        };
    }, [scroller]);

    // biome-ignore lint/correctness/useExhaustiveDependencies: another text is measured anew
    useEffect(() => {
        const element = moved.current;
        if (!element) return;
        const changes = new ResizeObserver(() => {
            // A view that is being left has no size any more, and the place in the text has to outlive it.
            if (element.offsetHeight === 0) return;
            scroller.show(name, measure(element));
            const reached = hasPlace.current ? null : wordReached(name);
            hasPlace.current = true;
            if (reached !== null) scroller.goTo(reached);
        });
        changes.observe(element);
        return () => changes.disconnect();
    }, [scroller, name, text]);

    // Once it stands still it costs nothing, until something changes that may move it.
    useEffect(() => {
        let last = performance.now();
        let frame = requestAnimationFrame(function next(now) {
            const goesOn = scroller.step(Math.max(0, now - last) / 1000, {
                isRunning,
                wordsPerMinute: settings.wpm,
                spokenWord,
            });
            last = now;
            if (goesOn) frame = requestAnimationFrame(next);
        });
        return () => cancelAnimationFrame(frame);
    }, [scroller, isRunning, settings.wpm, spokenWord]);

    useEffect(() => {
        const wordsPerMinute = isRunning ? settings.wpm : 0;
        const keep = () => hasPlace.current && keepPlace({ text: name, word: scroller.word, wordsPerMinute });
        keep();
        const timer = setInterval(keep, 1000);
        return () => {
            clearInterval(timer);
            keep();
        };
    }, [scroller, name, isRunning, settings.wpm]);

    return (
        <section
            className="plato-prompter"
            aria-label="Teleprompter"
            data-mirror={settings.mirror || undefined}
            style={
                {
                    "--background": settings.opacity,
                    fontSize: settings.fontPx,
                    width: `${settings.widthPct}%`,
                } as React.CSSProperties
            }
        >
            <div ref={moved} className="plato-prompter__text">
                <Text text={text} />
                <p className="plato-prompter__end">— fin del guion —</p>
            </div>
        </section>
    );
}
