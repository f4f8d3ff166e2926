import { useMemo } from "react";
import type { KitDerivation, SlidePresets } from "../../../api/contracts";
import type { SlideFonts } from "../../../features/slides/fonts";
import { SlidePicture } from "../../../features/slides/SlidePicture";
import { useSize } from "../../../kit/useSize";
import { LOGO, mockSlides } from "./mockDecks";
import { useLogo } from "./useLogo";

type Props = {
    derived: KitDerivation;
    presets: SlidePresets;
    fonts: SlideFonts;
    hasConsent: boolean;
};

const HIGHEST = 232;
const GAP = 12;
const labels = ["Carrusel 4:5 con tu marca", "Diapositiva 16:9 con tu marca"];

export function Slides({ derived, presets, fonts, hasConsent }: Props) {
    const logo = useLogo(derived);
    const [room, { width }] = useSize<HTMLDivElement>();
    const mock = useMemo(
        () => mockSlides({ presets, derived, hasConsent, logo, fonts }),
        [presets, derived, hasConsent, logo, fonts],
    );
    const pictures = useMemo(() => new Map(logo ? [[LOGO, logo]] : []), [logo]);
    if (!mock) return <p>Los formatos de Láminas no están disponibles: no se pueden pintar las maquetas.</p>;
    // Side by side, and as high as each other.
    const breadth = mock.slides.reduce((sum, slide) => sum + slide.width / slide.height, 0);
    const height = Math.min(HIGHEST, (width - GAP) / breadth);
    return (
        <>
            <div ref={room} className="marca-slides">
                {mock.slides.map((slide, index) => (
                    <SlidePicture
                        key={labels[index]}
                        slide={slide}
                        fonts={fonts}
                        pictures={pictures}
                        width={Math.max(0, Math.floor((height * slide.width) / slide.height))}
                        label={labels[index]}
                    />
                ))}
            </div>
            <p className="vm-field__hint">
                Pintadas con el motor de Láminas: así nace un mazo nuevo con el tema «Mi marca».{" "}
                {mock.notes.join(" ")}
            </p>
        </>
    );
}
