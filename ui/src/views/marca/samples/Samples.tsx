import { useQuery } from "@tanstack/react-query";
import { type ComponentType, memo } from "react";
import type { BrandState, KitDerivation, SlidePresets } from "../../../api/contracts";
import { toRpcError } from "../../../api/rpc";
import type { SlideFonts } from "../../../features/slides/fonts";
import { useSlideFonts } from "../../../features/slides/useSlideFonts";
import { loadOwnFont } from "../../../features/videoTexts/ownFonts";
import { useMethod } from "../../../hooks/useMethod";
import { Notice } from "../../../kit/Notice";
import { Panel } from "../../../kit/Page";
import { Spinner } from "../../../kit/Progress";
import { Logos } from "./Logos";
import { Post } from "./Post";
import { Slides } from "./Slides";
import { Video } from "./Video";

type Shown = { derived: KitDerivation; state: BrandState; presets: SlidePresets; fonts: SlideFonts };

export type SampleName = "slides" | "video" | "post" | "logo";

const samples: Record<SampleName, { title: string; Body: ComponentType<Shown> }> = {
    slides: {
        title: "Láminas: carrusel 4:5 y diapositiva 16:9",
        Body: ({ state, ...shown }) => <Slides {...shown} hasConsent={state.name_consent} />,
    },
    video: { title: "Vídeo: rótulo inferior y subtítulos", Body: Video },
    post: { title: "Publicación: cabecera y firma", Body: Post },
    logo: { title: "Logotipo", Body: Logos },
};

// Those of the author's own that the kit uses.
function useOwnFonts(derived: KitDerivation | undefined, state: BrandState) {
    const paths = [derived?.heading_font.path, derived?.body_font.path];
    const used = state.fonts.filter(({ path }) => paths.includes(path));
    return useQuery({
        queryKey: ["own fonts", used.map(({ path }) => path)],
        queryFn: async () => {
            await Promise.all(used.map(loadOwnFont));
            return true;
        },
        placeholderData: (last) => last,
    });
}

type Props = {
    derived: KitDerivation | undefined;
    state: BrandState;
    // The one that the step is about.
    first: SampleName;
};

// How the brand looks. A letter that is typed draws nothing anew: only what follows from it does.
export const Samples = memo(function Samples({ derived, state, first }: Props) {
    const presets = useMethod("slides.presets", {}, { changes: [] });
    const fonts = useSlideFonts();
    const own = useOwnFonts(derived, state);
    const failure = fonts.error?.message ?? (own.error && toRpcError(own.error).message);
    if (failure) return <Notice tone="warn" title="No se han podido cargar las tipografías" body={failure} />;
    const shown = { presets: presets.data, fonts: fonts.data };
    if (!derived || !shown.presets || !shown.fonts || !own.data)
        return <Spinner label="Preparando la vista previa…" />;
    const common = { derived, state, presets: shown.presets, fonts: shown.fonts };
    const order = [first, ...(Object.keys(samples) as SampleName[]).filter((name) => name !== first)];
    return order.map((name) => {
        const { title, Body } = samples[name];
        return (
            <Panel key={name} title={title}>
                <Body {...common} />
            </Panel>
        );
    });
});
