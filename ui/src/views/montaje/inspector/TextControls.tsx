import { Link } from "react-router";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { Select } from "../../../kit/Field";
import { Notice } from "../../../kit/Notice";
import { ParsedField } from "../../../kit/ParsedField";
import { Switch } from "../../../kit/Toggle";
import { ValidText } from "../../../kit/ValidText";
import { select } from "../editing/cursor";
import { itemsOf } from "../list/items";
import { anything, isCardBody, isHeading, isSubtitle, isText, readStressed } from "./checks";
import { titleStyles } from "./names";
import type { ControlsOf } from "./props";

export function SubtitleLook() {
    return (
        <p className="vm-field__hint">
            El tamaño, la letra y los colores de los subtítulos son los de tu <Link to="/marca">marca</Link>.
        </p>
    );
}

export function SubtitleControls({ open, player, item, kind, change }: ControlsOf<"SUBTITLE">) {
    const { aspect, width, height } = open.list;
    const { data: room } = useMethod(
        "media.subtitle_room",
        { aspect, width, height },
        { changes: ["brand_kit", "brand_profile"] },
    );
    const longest = Math.max(...kind.text.split("\n").map((line) => [...line].length));
    function goOn() {
        const next = itemsOf(open.list)
            .filter((other) => other.kind.type === "SUBTITLE")
            .sort((one, other) => one.timeline.start_ns - other.timeline.start_ns)
            .find(({ timeline }) => timeline.start_ns > item.timeline.start_ns);
        if (!next) return;
        player.seek(next.timeline.start_ns);
        select(next.id);
    }
    return (
        <>
            {kind.needs_manual_review && (
                <Notice
                    tone="warn"
                    role="none"
                    title="Comprueba qué dice"
                    body="Se ha cortado o movido parte de lo que se oía con este subtítulo, y no se sabe qué palabras son."
                    action={
                        <Button
                            decides
                            size="sm"
                            icon="check"
                            onClick={() => change("Subtítulo comprobado", { needs_manual_review: null })}
                        >
                            Solo dice lo que se oye
                        </Button>
                    }
                />
            )}
            <ValidText
                label="Texto"
                hint={
                    room && longest > room
                        ? `Una línea tiene ${longest} letras y caben ${room}: se verá más pequeña o partida. Pártela con Intro.`
                        : "Ctrl Intro pasa al siguiente."
                }
                lines={2}
                value={kind.text}
                check={isSubtitle}
                onChange={(text) => change("Corregir subtítulo", { text }, "text")}
                onKeyDown={(event) => {
                    if (event.key !== "Enter" || !event.ctrlKey) return;
                    event.preventDefault();
                    goOn();
                }}
            />
            <SubtitleLook />
        </>
    );
}

export function WordsControls({ kind, change }: ControlsOf<"SUBTITLE_EMPHASIS">) {
    return (
        <ParsedField
            label="Palabras destacadas"
            hint="Separadas por comas."
            complaint="Escribe de 1 a 12 palabras o expresiones breves."
            value={kind.words}
            format={(words) => words.join(", ")}
            parse={readStressed}
            onChange={(words) => change("Cambiar énfasis", { words })}
        />
    );
}

const looks = ["TITLE", "LOWER_THIRD", "END_CARD"].map((value) => ({ value, label: titleStyles[value] }));

export function TitleControls({ kind, change }: ControlsOf<"TITLE">) {
    const { text, subtitle, style } = kind;
    const setText = (next: string) => change("Escribir texto", { text: next }, "text");
    const setSubtitle = (next: string) => change("Escribir texto", { subtitle: next || null }, "subtitle");
    if (style.startsWith("CHAPTER"))
        return (
            <>
                <ValidText label="Capítulo" value={text} check={isHeading} onChange={setText} />
                <Switch
                    label="Mostrar como rótulo"
                    checked={style === "CHAPTER_LABEL"}
                    onCheckedChange={(isShown) =>
                        change("Rótulo del capítulo", { style: isShown ? "CHAPTER_LABEL" : "CHAPTER" })
                    }
                />
            </>
        );
    if (style.startsWith("CONTEXT_CARD"))
        return (
            <>
                <ValidText label="Título de la tarjeta" value={text} check={isHeading} onChange={setText} />
                <ValidText
                    label="Texto"
                    lines={4}
                    value={subtitle ?? ""}
                    check={isCardBody}
                    onChange={setSubtitle}
                />
                <Switch
                    label="A un lado de la imagen"
                    checked={style === "CONTEXT_CARD_SIDE"}
                    onCheckedChange={(isAside) =>
                        change("Lugar de la tarjeta", {
                            style: isAside ? "CONTEXT_CARD_SIDE" : "CONTEXT_CARD",
                        })
                    }
                />
            </>
        );
    return (
        <>
            <ValidText label="Texto" value={text} check={isText} onChange={setText} />
            <ValidText label="Segunda línea" value={subtitle ?? ""} check={anything} onChange={setSubtitle} />
            <Select
                label="Aspecto"
                options={looks}
                value={titleStyles[style] ? style : "TITLE"}
                onChange={({ target }) => change("Aspecto del texto", { style: target.value })}
            />
        </>
    );
}
