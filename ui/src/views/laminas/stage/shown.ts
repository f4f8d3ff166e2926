import { create } from "zustand";
import type { Deck } from "../../../api/contracts";
import type { SlideResources } from "../../../features/slides/context";
import type { Pictures } from "../../../features/slides/draw";
import type { SlideFonts } from "../../../features/slides/fonts";

export type Shown = { deck: Deck; fonts: SlideFonts; res: SlideResources; pictures: Pictures };

// What the small pictures are made of. Each looks for its own slide, so that a letter typed in one of two hundred is
// none of the others' business.
export const useShown = create<{ now: Shown | null }>(() => ({ now: null }));
