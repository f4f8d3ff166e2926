import { useRef, useState } from "react";
import type { Deck, DeckTemplateSummary, SlideFormat, SlidePresets } from "../../../api/contracts";
import { rpc } from "../../../api/rpc";
import { applyBrandToTheme, loadSlideBrand } from "../../../features/brand/deckTheme";
import { makeCarouselDeck } from "../../../features/slides/carousel";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useKept } from "../../../hooks/useKept";
import { useMethod } from "../../../hooks/useMethod";
import { useScriptSummaries } from "../../../hooks/useScriptSummaries";
import { Combobox } from "../../../kit/Combobox";
import { FormDialog, firstFocus } from "../../../kit/Dialog";
import { Input, Select } from "../../../kit/Field";
import { count } from "../../../kit/format";
import { NumberField } from "../../../kit/NumberField";
import { pieceKinds } from "../../../labels/pieces";

const OWN = "CUSTOM";
const BRAND = "marca";
const SCRIPT = "guion";
const [LEAST, MOST] = [64, 8192];

const empty = { title: "", format: "", width: 1600, height: 1200, template: "", theme: "", script: "" };

function ownFormat(width: number, height: number): SlideFormat {
    return {
        id: OWN,
        label: `Personalizado · ${width} × ${height}`,
        kind: width >= height ? "SLIDES" : "CAROUSEL",
        width,
        height,
        safe: { top: 0.05, right: 0.05, bottom: 0.05, left: 0.05 },
        safe_note: "Margen prudente del 5 %. Comprueba la pieza en su destino.",
    };
}

// A deck that was made already stays, whatever becomes of its look.
async function applyBrand(deck: Deck) {
    try {
        const brand = await loadSlideBrand();
        if (!brand) return;
        const { theme, notes } = await applyBrandToTheme(deck, deck.theme, brand);
        await rpc("slides.deck_save", { deck: { ...deck, theme }, summary: "Marca aplicada" });
        if (notes.length > 0) notify.info("Marca aplicada con ajustes", notes.join(" "));
    } catch (failure) {
        notify.error(failure);
    }
}

async function discard(piece: string) {
    await rpc("editorial.publication_set_status", { piece_id: piece, status: "ARCHIVED" });
    await rpc("editorial.publication_delete", { piece_id: piece });
}

// Nobody would see its failure in a dialog that is closed.
async function takeBack(deck: string, piece?: string) {
    try {
        await rpc("slides.deck_delete", { id: deck });
        if (piece) await discard(piece);
    } catch (failure) {
        notify.error(failure, { title: "El mazo que has cancelado no se ha podido quitar." });
    }
}

type Props = {
    presets: SlidePresets;
    templates: DeckTemplateSummary[];
    onCreated: (id: string) => void;
    onClose: () => void;
};

export function NewDeck({ presets, templates, onCreated, onClose }: Props) {
    const [draft, setDraft] = useKept("mazo nuevo", empty);
    const [hasNoTitle, setHasNoTitle] = useState(false);
    // Whoever cancels while it is being made gets nothing.
    const isWanted = useRef(true);
    function close() {
        isWanted.current = false;
        onClose();
    }
    const set = (fields: Partial<typeof empty>) => setDraft((last) => ({ ...last, ...fields }));
    const formatId = draft.format || presets.formats[0].id;
    const format = presets.formats.find(({ id }) => id === formatId) ?? ownFormat(draft.width, draft.height);
    const hasBrand =
        useMethod("brand.get", {}, { changes: ["brand_kit", "brand_profile"] }).data?.saved ?? false;
    const theme = draft.theme || (hasBrand ? BRAND : presets.themes[0].id);
    const template = templates.find(({ id }) => id === draft.template);

    const isOfScript = draft.template === SCRIPT;
    const scripts = useScriptSummaries(isOfScript).data;
    const spoken = scripts?.filter(({ kind }) => pieceKinds[kind].medium !== "text");
    const script = spoken?.find(({ id }) => id === draft.script);
    const hasNoWords = script?.word_count === 0;

    // First the text of a carousel, which is reviewed and signed, and then its slides.
    async function createOfScript() {
        if (!script) return;
        const { piece } = await rpc("editorial.publication_create", {
            kind: "CAROUSEL",
            title: draft.title.trim() || script.title,
            brief: "",
            origin_kind: "SCRIPT",
            origin_id: script.id,
        });
        const { deck } = await makeCarouselDeck(
            piece.id,
            (id) => rpc("editorial.publication_set_deck", { piece_id: piece.id, deck_id: id }),
            {
                format_id: format.id,
                custom_format: format.id === OWN ? format : undefined,
                theme_id: theme === BRAND ? undefined : theme,
            },
        ).catch(async (failure) => {
            // Whoever tries again would have the text twice.
            await discard(piece.id).catch(() => {});
            throw failure;
        });
        if (!isWanted.current) return takeBack(deck.id, piece.id);
        set({ title: "", script: "" });
        notify.ok("Mazo creado con el texto del guion", "Su texto está también en Publicaciones.");
        onCreated(deck.id);
    }

    const create = useAction(
        async () => {
            if (isOfScript) return createOfScript();
            const deck = await rpc("slides.deck_create", {
                title: draft.title,
                format_id: format.id,
                custom_format: format.id === OWN ? format : undefined,
                template_id: template?.id,
                theme_id: template ? undefined : theme === BRAND ? presets.themes[0].id : theme,
            });
            if (!template && theme === BRAND && isWanted.current) await applyBrand(deck);
            if (!isWanted.current) return takeBack(deck.id);
            set({ title: "" });
            onCreated(deck.id);
        },
        { quiet: true },
    );

    const failure = create.error && [create.error.message, create.error.recovery].filter(Boolean).join(" ");
    return (
        <FormDialog
            open
            title="Nuevo mazo de láminas"
            confirmLabel="Crear mazo"
            busy={create.busy}
            disabled={isOfScript && (!script || hasNoWords)}
            onSubmit={() => {
                const isMissing = !isOfScript && !draft.title.trim();
                setHasNoTitle(isMissing);
                if (!isMissing) void create.run();
            }}
            onCancel={() => {
                set({ title: "", script: "" });
                close();
            }}
            onClose={close}
        >
            <Input
                label="Título"
                placeholder="Carrusel: 5 ideas sobre…"
                maxLength={200}
                {...firstFocus}
                error={hasNoTitle ? "Ponle un título al mazo." : failure}
                value={draft.title}
                onChange={({ target }) => set({ title: target.value })}
            />
            <Select
                label="Formato"
                hint={format.safe_note}
                options={[
                    ...presets.formats.map(({ id, label }) => ({ value: id, label })),
                    { value: OWN, label: "Otra relación de aspecto…" },
                ]}
                value={formatId}
                onChange={({ target }) => set({ format: target.value })}
            />
            {format.id === OWN && (
                <div className="vm-fields">
                    {(["width", "height"] as const).map((side) => (
                        <NumberField
                            key={side}
                            label={side === "width" ? "Ancho (px)" : "Alto (px)"}
                            hint={`Entre ${LEAST} y ${MOST} px por lado.`}
                            min={LEAST}
                            max={MOST}
                            isWhole
                            value={draft[side]}
                            onChange={(value) => set({ [side]: value })}
                        />
                    ))}
                </div>
            )}
            <Select
                label="Punto de partida"
                options={[
                    { value: "", label: "Mazo vacío" },
                    { value: SCRIPT, label: "De un guion" },
                    ...templates.map(({ id, name, slide_count: slides }) => ({
                        value: id,
                        label: `Plantilla: ${name} (${count(slides, "lámina", "láminas")})`,
                    })),
                ]}
                value={isOfScript ? SCRIPT : (template?.id ?? "")}
                onChange={({ target }) => set({ template: target.value })}
            />
            {isOfScript && (
                <Combobox
                    label="Guion"
                    hint="Su texto se reparte en las láminas de un carrusel, por oraciones completas."
                    error={hasNoWords && "Este guion aún no tiene texto: escríbelo antes en Escritorio."}
                    placeholder={
                        spoken?.length === 0 ? "No tienes guiones en el Escritorio." : "Elige un guion"
                    }
                    options={(spoken ?? []).map(({ id, title }) => ({
                        value: id,
                        label: title || "Guion sin título",
                    }))}
                    value={script?.id ?? null}
                    onChange={(id) => set({ script: id })}
                />
            )}
            {!template && (
                <Select
                    label="Tema"
                    hint={
                        hasBrand
                            ? "Los mazos nuevos usan tu marca: colores, tipografías, pie y logotipo."
                            : "Guarda tu identidad en Marca para que los mazos nuevos la usen."
                    }
                    options={[
                        ...(hasBrand ? [{ value: BRAND, label: "Mi marca (guardada en Marca)" }] : []),
                        ...presets.themes.map(({ id, name }) => ({ value: id, label: name })),
                    ]}
                    value={theme}
                    onChange={({ target }) => set({ theme: target.value })}
                />
            )}
        </FormDialog>
    );
}
