import { type KeyboardEvent, type PointerEvent, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { NormRect, SlideElement } from "../../../api/contracts";
import { Corners } from "../../../features/frame/Corners";
import { type Corner, dragged } from "../../../features/frame/dragged";
import { followPointer } from "../../../features/frame/followPointer";
import { elementLabel } from "../../../features/slides/kinds";
import { layoutSlide } from "../../../features/slides/layout";
import { SlidePicture } from "../../../features/slides/SlidePicture";
import { writeNumber } from "../../../kit/numbers";
import { say } from "../../../kit/say";
import { useSize } from "../../../kit/useSize";
import { useEditor } from "../editing/editor";
import { framePushed, room, snapped } from "../editing/frames";
import type { Shown } from "./shown";

const MARGIN = 16;

const placeOf = ({ x, y, w, h }: NormRect) => ({
    left: `${x * 100}%`,
    top: `${y * 100}%`,
    width: `${w * 100}%`,
    height: `${h * 100}%`,
});

const percent = (share: number) => `${writeNumber(Math.round(share * 1000) / 10)} %`;

// In words, where the keys have moved a component, or how large it is now.
const changeOf = ({ x, y, w, h }: NormRect, isSize: boolean) =>
    isSize
        ? `${percent(w)} de ancho y ${percent(h)} de alto`
        : `A ${percent(x)} de la izquierda y ${percent(y)} de arriba`;

const isLetter = ({ key, altKey }: KeyboardEvent) => !altKey && key !== " " && [...key].length === 1;

type Props = Omit<Shown, "deck"> & { showsSafeZone: boolean };

// The slide that is worked on, with a box around each component. All that is done here with the mouse can be done with
// the keys, and in the panel.
export function Stage({ fonts, res, pictures, showsSafeZone }: Props) {
    const { deck, slide, index, element: selected, ...editor } = useEditor();
    const [area, { width, height }] = useSize<HTMLDivElement>();
    const frame = useRef<HTMLDivElement>(null);
    const [draft, setDraft] = useState<{ id: string; frame: NormRect } | null>(null);
    const { format } = deck;
    const scale = Math.max(
        0,
        Math.min((width - 2 * MARGIN) / format.width, (height - 2 * MARGIN) / format.height),
    );

    const drawn = useMemo(
        () =>
            draft
                ? {
                      ...slide,
                      elements: slide.elements.map((element) =>
                          element.id === draft.id ? { ...element, frame: draft.frame } : element,
                      ),
                  }
                : slide,
        [slide, draft],
    );
    const { length } = deck.slides;
    // biome-ignore lint/correctness/useExhaustiveDependencies: nothing else of the deck is seen here
    const laidOut = useMemo(
        () => layoutSlide(deck, drawn, index, length, res, fonts, "edit"),
        [deck.theme, format, drawn, index, length, res, fonts],
    );

    function drag(event: PointerEvent, element: SlideElement, corner: Corner | null) {
        if (event.button !== 0 || !frame.current) return;
        if (element.locked) return;
        let last: NormRect | null = null;
        followPointer(event, frame.current, {
            onMove(by) {
                const next = dragged(element.frame, corner, by, { room });
                last = corner ? next : snapped(next, format);
                setDraft({ id: element.id, frame: last });
            },
            onEnd(isKept) {
                setDraft(null);
                if (isKept && last) editor.setFrame(element.id, last);
            },
        });
    }

    function press(event: PointerEvent<HTMLButtonElement>, element: SlideElement) {
        // After Escape it still has the focus, and gets it no second time.
        editor.select(slide.id, element.id);
        // A drag takes over what the browser would do with the press.
        event.currentTarget.focus({ preventScroll: true });
        drag(event, element, null);
    }

    function onKeyDown(event: KeyboardEvent, element: SlideElement) {
        if (event.ctrlKey || event.metaKey) return;
        const isLeaving = event.key === "Escape";
        const isRemoving = event.key === "Delete" || event.key === "Backspace";
        const pushed = element.locked ? null : framePushed(element.frame, event);
        if (!isLetter(event) && !isLeaving && !isRemoving && event.key !== "Enter" && !pushed) return;
        // The keys act on what is shown as selected. After Escape, the first one selects it again.
        const isSelected = element.id === selected?.id;
        if (!isSelected && !isLeaving) flushSync(() => editor.select(slide.id, element.id));
        // A letter goes into the text, and is no shortcut. A shape has none.
        if (isLetter(event)) {
            event.stopPropagation();
            return element.content.type !== "SHAPE" && editor.write(true);
        }
        if (isLeaving) editor.select(slide.id);
        else if (event.key === "Enter") editor.write();
        else if (isRemoving) {
            // Held for too long, it would remove the next ones too, since they get the focus.
            if (isSelected && !element.locked && !event.repeat) editor.removeElement(element.id);
        } else if (pushed) {
            editor.setFrame(element.id, pushed);
            say(changeOf(pushed, event.altKey));
        }
        event.preventDefault();
    }

    const { safe } = format;
    const shown = drawn.elements.find(({ id }) => id === selected?.id);
    return (
        <div
            ref={area}
            className="stage"
            onPointerDown={({ target, currentTarget }) => {
                if (target === currentTarget || target === frame.current) editor.select(slide.id);
            }}
        >
            <div
                ref={frame}
                className="stage__slide"
                style={{ width: format.width * scale, height: format.height * scale }}
            >
                <SlidePicture slide={laidOut} width={format.width * scale} {...{ fonts, pictures }} />
                {showsSafeZone && (
                    <div
                        className="stage__safe"
                        aria-hidden
                        style={{
                            inset: [safe.top, safe.right, safe.bottom, safe.left]
                                .map((part) => `${part * 100}%`)
                                .join(" "),
                        }}
                    />
                )}
                {drawn.elements.map((element, position) => (
                    <button
                        key={element.id}
                        type="button"
                        className="stage__element"
                        aria-label={elementLabel(element, position + 1)}
                        aria-pressed={element.id === selected?.id}
                        data-element={element.id}
                        style={placeOf(element.frame)}
                        onFocus={() => editor.select(slide.id, element.id)}
                        onPointerDown={(event) => press(event, element)}
                        onDoubleClick={() => editor.write()}
                        onKeyDown={(event) => onKeyDown(event, element)}
                    />
                ))}
                {shown && !shown.locked && (
                    <div className="frame-handles stage__corners" aria-hidden style={placeOf(shown.frame)}>
                        <Corners onPointerDown={(event, corner) => drag(event, shown, corner)} />
                    </div>
                )}
            </div>
        </div>
    );
}
