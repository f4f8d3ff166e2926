import { useMemo, useState } from "react";
import type { BrandKit, KitDerivation } from "../../api/contracts";
import { rpc } from "../../api/rpc";
import { notify } from "../../hooks/notify";
import { useAction } from "../../hooks/useAction";
import { useForm } from "../../hooks/useForm";
import { useMethod } from "../../hooks/useMethod";
import { useSettled } from "../../hooks/useSettled";

function warnOfFonts(missing: string[]) {
    if (missing.length > 0)
        notify.warn(
            `Falta una tipografía: ${new Intl.ListFormat("es").format(missing)}`,
            "Ya no está entre las importadas, y en su lugar se usa IBM Plex Sans. Si la vuelves a importar, elígela de nuevo.",
        );
}

// The brand as it is being edited, with what is stored of it.
export function useBrand() {
    const stored = useMethod(
        "brand.get",
        {},
        { changes: ["brand_kit", "brand_profile", "brand_font", "brand_logo"] },
    );
    const form = useForm(
        "marca",
        { data: stored.data?.kit, refetch: stored.refetch },
        (kit: BrandKit, before: BrandKit) => rpc("brand.save", { kit, before }),
    );
    const undo = useAction(async () => {
        const { missing_fonts: missing } = await rpc("brand.undo", {});
        await stored.refetch();
        notify.ok(
            "Guardado deshecho",
            "La marca vuelve a la versión anterior. Puedes restaurar cualquier versión desde el historial.",
        );
        warnOfFonts(missing);
    });
    const restore = useAction(async (version: number) => {
        const { missing_fonts: missing } = await rpc("brand.restore", { version });
        await stored.refetch();
        notify.ok(`Versión ${version} restaurada`, "El estado anterior queda guardado como otra versión.");
        warnOfFonts(missing);
    });
    return { stored, form, undo, restore };
}

export type Brand = ReturnType<typeof useBrand>;

const PAUSE = 90;

// What follows from the kit. The last answer stays until the next one is there, also while a value can't be used.
export function useDerivation(kit: BrandKit | undefined) {
    // By its text: the same kit may come as another object.
    const settled = useSettled(JSON.stringify(kit), PAUSE);
    const args = useMemo(() => (settled ? { kit: JSON.parse(settled) as BrandKit } : null), [settled]);
    const { data, error } = useMethod("brand.derive", args, {
        changes: ["brand_font", "brand_logo"],
        isFleeting: true,
    });
    const [last, setLast] = useState<KitDerivation>();
    if (data && data !== last) setLast(data);
    return { derived: data ?? last, error };
}
