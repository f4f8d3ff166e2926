import { useRef } from "react";
import type { FieldText } from "./Field";
import { ParsedField } from "./ParsedField";
import { Popover } from "./Popover";
import { tooltip } from "./Tooltip";

type Value =
    // "#f4c542"
    | { value: string; onChange: (value: string) => void; inherited?: undefined }
    // Nothing stands for the colour that holds by itself, such as that of a theme.
    | { value: string | null; onChange: (value: string | null) => void; inherited: string };

type Props = FieldText & {
    // Offered beside the free choice, such as those of the brand.
    swatches?: { value: string; label: string }[];
    disabled?: boolean;
    // What stands in the field while no colour is chosen, unless it is the theme's that holds.
    unchosen?: string;
} & Value;

function read(text: string) {
    const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(text)?.[1].toLowerCase();
    if (!digits) return null;
    return `#${digits.length === 3 ? [...digits].map((digit) => digit + digit).join("") : digits}`;
}

type AnyProps = { label: string; value: string; onChange: (value: string) => void; disabled?: boolean };

// Opens the system's dialog. Its own field stands behind the button: in the program's window no key leads there.
function AnyColour({ label, value, onChange, disabled }: AnyProps) {
    const field = useRef<HTMLInputElement>(null);
    return (
        <span className="vm-any-colour">
            <button
                type="button"
                className="vm-colour"
                style={{ background: value }}
                disabled={disabled}
                aria-label={label}
                onClick={() => field.current?.click()}
            />
            <input
                ref={field}
                type="color"
                tabIndex={-1}
                aria-hidden
                value={value}
                onChange={({ target }) => onChange(target.value)}
            />
        </span>
    );
}

export function ColorField({
    value,
    onChange,
    inherited,
    unchosen = inherited && `Del tema (${inherited})`,
    swatches = [],
    disabled,
    ...field
}: Props) {
    const seen = value ?? inherited ?? "";
    // There may be many of them in one form.
    const choice = typeof field.label === "string" ? `Elegir: ${field.label}` : "Elegir un color";
    const change = (colour: string) => (onChange as (colour: string | null) => void)(colour || null);
    return (
        <ParsedField
            {...field}
            disabled={disabled}
            value={value ?? ""}
            onChange={change}
            placeholder={unchosen}
            complaint="Escribe un color, como #f4c542."
            format={(colour) => colour}
            parse={(text) => (inherited && !text ? "" : read(text))}
            after={(take) =>
                swatches.length === 0 ? (
                    <AnyColour label={choice} value={seen} onChange={take} disabled={disabled} />
                ) : (
                    <Popover
                        label={choice}
                        align="end"
                        button={
                            <button
                                type="button"
                                className="vm-colour"
                                style={{ background: seen }}
                                disabled={disabled}
                                aria-label={choice}
                            />
                        }
                    >
                        {(close) => (
                            <>
                                <div className="vm-colours">
                                    {swatches.map((swatch) => (
                                        <button
                                            key={swatch.value + swatch.label}
                                            type="button"
                                            className="vm-colour"
                                            style={{ background: swatch.value, margin: 0 }}
                                            aria-label={swatch.label}
                                            aria-pressed={swatch.value === value}
                                            {...tooltip(swatch.label)}
                                            onClick={() => {
                                                close();
                                                take(swatch.value);
                                            }}
                                        />
                                    ))}
                                </div>
                                <div className="vm-row">
                                    <span aria-hidden>Otro color</span>
                                    <AnyColour label="Otro color" value={seen} onChange={take} />
                                </div>
                            </>
                        )}
                    </Popover>
                )
            }
        />
    );
}
