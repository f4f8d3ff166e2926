import type { DeckImage, DeckTheme, FontFamily } from "../../../api/contracts";
import { applyBrandToTheme, BRAND_LOGO, loadSlideBrand } from "../../../features/brand/deckTheme";
import { notify } from "../../../hooks/notify";
import { useAction } from "../../../hooks/useAction";
import { useMethod } from "../../../hooks/useMethod";
import { Button } from "../../../kit/Button";
import { ColorField } from "../../../kit/ColorField";
import { Select } from "../../../kit/Field";
import { Section } from "../../../kit/Section";
import { Switch } from "../../../kit/Toggle";
import { fontFamilies } from "../../../labels/brand";
import { optionsOf } from "../../../labels/codes";
import { useEditor } from "../editing/editor";
import { refit } from "../editing/refit";
import { useShown } from "../stage/shown";
import { TextControl } from "./fields";

type Colour = "background" | "text" | "muted" | "accent" | "accent_text" | "surface";

const colours: { name: Colour; label: string }[] = [
    { name: "background", label: "Fondo" },
    { name: "text", label: "Texto" },
    { name: "muted", label: "Texto secundario" },
    { name: "accent", label: "Acento" },
    { name: "accent_text", label: "Texto sobre acento" },
    { name: "surface", label: "Superficie (tablas y llamadas)" },
];

export function ThemeForm() {
    const { deck, presets, resources, change } = useEditor();
    const { theme, format } = deck;
    // Each time that the brand is applied, its logo may be another one; the others are history.
    const isOfBrand = ({ original_name: name }: DeckImage) => name === BRAND_LOGO;
    const ofBrand =
        resources.images.find((image) => image.path === theme.logo_path && isOfBrand(image)) ??
        resources.images.find(isOfBrand);
    const logos = resources.images.filter(
        (image) => image.present && (!isOfBrand(image) || image === ofBrand),
    );
    const set = (label: string, fields: Partial<DeckTheme>, place?: string) =>
        change(label, (last) => ({ ...last, theme: { ...last.theme, ...fields } }), place && `tema ${place}`);

    const formats = presets.formats.some(({ id }) => id === format.id)
        ? presets.formats
        : [...presets.formats, format];
    const isPreset = presets.themes.some(({ id }) => id === theme.id);

    const profile = useMethod("store.brand_profile", {}, { changes: ["brand_profile"] });
    const applyBrand = useAction(async () => {
        const brand = await loadSlideBrand();
        if (!brand) return;
        const themed = await applyBrandToTheme(deck, theme, brand);
        await resources.refresh();
        set("Aplicar mi marca", themed.theme);
        if (themed.notes.length > 0) notify.info("Marca aplicada con ajustes", themed.notes.join(" "));
        else notify.ok(brand.derived ? "Marca aplicada" : "Marca del perfil aplicada");
    });

    function chooseTheme(id: string) {
        const chosen = presets.themes.find((preset) => preset.id === id);
        if (!chosen) return;
        const { logo_path, show_logo, footer_text, show_page_number } = theme;
        set("Cambiar tema", { ...chosen, logo_path, show_logo, footer_text, show_page_number });
    }

    return (
        <>
            <Section title="Formato y tema">
                <Select
                    label="Formato"
                    hint={format.safe_note}
                    options={formats.map(({ id, label }) => ({ value: id, label }))}
                    value={format.id}
                    onChange={({ target }) => {
                        const next = formats.find(({ id }) => id === target.value) ?? format;
                        const { now: shown } = useShown.getState();
                        change("Cambiar formato", (last) =>
                            shown
                                ? refit(last, next, shown.res, shown.fonts)
                                : { ...last, format: next, kind: next.kind },
                        );
                    }}
                />
                <Select
                    label="Tema"
                    placeholder={isPreset ? undefined : theme.name}
                    options={presets.themes.map(({ id, name }) => ({ value: id, label: name }))}
                    value={isPreset ? theme.id : ""}
                    onChange={({ target }) => chooseTheme(target.value)}
                />
                {profile.data ? (
                    <Button decides icon="frame" busy={applyBrand.busy} onClick={() => applyBrand.run()}>
                        Aplicar mi marca
                    </Button>
                ) : (
                    <p className="vm-field__hint">
                        Cuando guardes tu identidad visual en Marca podrás aplicarla aquí con un clic.
                    </p>
                )}
            </Section>
            <Section title="Colores">
                {colours.map(({ name, label }) => (
                    <ColorField
                        key={name}
                        label={label}
                        value={theme[name]}
                        onChange={(colour) => set("Cambiar color del tema", { [name]: colour }, name)}
                    />
                ))}
            </Section>
            <Section
                title="Tipografía"
                help="Solo se ofrecen tipografías que se pueden incrustar en el PDF (IBM Plex, licencia OFL)."
            >
                <Select
                    label="Títulos"
                    options={optionsOf(fontFamilies)}
                    value={theme.heading_font}
                    onChange={({ target }) =>
                        set("Cambiar tipografía", { heading_font: target.value as FontFamily })
                    }
                />
                <Select
                    label="Texto"
                    options={optionsOf(fontFamilies)}
                    value={theme.body_font}
                    onChange={({ target }) =>
                        set("Cambiar tipografía", { body_font: target.value as FontFamily })
                    }
                />
            </Section>
            <Section title="Elementos comunes">
                <TextControl
                    label="Pie de lámina"
                    value={theme.footer_text}
                    onChange={(footer) => set("Escribir pie de lámina", { footer_text: footer }, "pie")}
                />
                <Switch
                    label="Número de página"
                    checked={theme.show_page_number}
                    onCheckedChange={(shown) => set("Mostrar número de página", { show_page_number: shown })}
                />
                <Select
                    label="Logotipo"
                    hint={logos.length === 0 ? "Importa antes una imagen en una figura" : undefined}
                    disabled={logos.length === 0}
                    options={[
                        { value: "", label: "Sin logotipo" },
                        ...logos.map(({ path, original_name, license }) => ({
                            value: path,
                            label: `${original_name} (${license})`,
                        })),
                    ]}
                    value={theme.logo_path ?? ""}
                    onChange={({ target }) =>
                        set("Cambiar logotipo", {
                            logo_path: target.value || null,
                            show_logo: target.value !== "",
                        })
                    }
                />
                {theme.logo_path && (
                    <Switch
                        label="Mostrar el logotipo"
                        checked={theme.show_logo}
                        onCheckedChange={(shown) => set("Mostrar logotipo", { show_logo: shown })}
                    />
                )}
            </Section>
        </>
    );
}
