import type { Derivatives, EditDecisionList, EdlTrack, MediaItem } from "../../../api/contracts";
import { crossfades } from "../list/crossfades";
import { PICTURES } from "../list/edits";
import { clamp, type TransitionWindow, transitionWindows } from "../list/windows";

// What of a recording is seen and heard at which moment of a piece. All times are in nanoseconds.

// A part of a light copy and its place in the piece.
export type Stretch = {
    item: string;
    path: string;
    start: number;
    end: number;
    // Added to a time of the piece it gives the time in the file, which is that of the recording.
    offset: number;
};

export type PictureStretch = Stretch & {
    media: MediaItem;
    // Around a crossfade the picture is seen before the start and after the end, and stands still there.
    before: number;
    after: number;
};

export type SoundStretch = Stretch & { volume: number };

export type Plan = {
    duration: number;
    // Later ones cover earlier ones.
    pictures: PictureStretch[];
    sounds: SoundStretch[];
    transitions: TransitionWindow[];
    // When something new begins, in order.
    starts: number[];
};

function stretchesOf<Kind extends Stretch>(
    tracks: EdlTrack[],
    pathOf: (track: string) => string | null | undefined,
    more: (media: MediaItem, item: string) => Omit<Kind, keyof Stretch> | null,
): Kind[] {
    return tracks.flatMap(({ items }) =>
        items.flatMap(({ id, enabled, kind, timeline }) => {
            const path = kind.type === "MEDIA" && pathOf(kind.track_id);
            const rest = enabled && path && more(kind, id);
            if (!rest) return [];
            const stretch: Stretch = {
                item: id,
                path,
                start: timeline.start_ns,
                end: timeline.end_ns,
                offset: kind.source.start_ns - timeline.start_ns,
            };
            return [{ ...stretch, ...rest } as Kind];
        }),
    );
}

export function planOf(
    list: Pick<EditDecisionList, "tracks" | "duration_ns">,
    copies: Derivatives | null,
): Plan {
    const { preview, preview_track_id: mainTrack, tracks = [], waveforms = [] } = copies ?? {};
    const still = crossfades(list);
    const pictures = stretchesOf<PictureStretch>(
        list.tracks.filter(({ kind, hidden }) => PICTURES.includes(kind) && !hidden),
        (id) => (id === mainTrack ? preview : tracks.find(({ track_id: track }) => track === id)?.path),
        (media, item) => ({ media, ...(still.get(item) ?? { before: 0, after: 0 }) }),
    );
    // The light copies hold one sound only.
    const sounds = stretchesOf<SoundStretch>(
        list.tracks.filter(({ kind, muted }) => kind === "AUDIO" && !muted),
        (id) => (id === waveforms[0]?.track_id ? preview : null),
        ({ muted, gain_db: gain }) => (muted ? null : { volume: 10 ** (clamp(gain, -60, 24) / 20) }),
    );
    const starts = [
        ...pictures.map(({ start, before }) => start - before),
        ...sounds.map(({ start }) => start),
    ];
    return {
        duration: list.duration_ns,
        pictures,
        sounds,
        transitions: transitionWindows(list),
        starts: [...new Set(starts)].sort((a, b) => a - b),
    };
}

// One file at one place in it. What is cut out of a recording together needs to be read only once.
export type Need = {
    key: string;
    path: string;
    // In the file.
    time: number;
    moves: boolean;
    offset: number;
    volume: number;
    isSeen: boolean;
};

export function keyOf(stretch: Stretch): string {
    const standsStill =
        "before" in stretch && (stretch as PictureStretch).before + (stretch as PictureStretch).after > 0;
    return [stretch.path, stretch.offset, standsStill ? stretch.item : ""].join("|");
}

export function picturesAt({ pictures }: Plan, time: number): PictureStretch[] {
    return pictures.filter(({ start, end, before, after }) => start - before <= time && time < end + after);
}

// What has to be read for a moment. What is heard comes first.
export function needsAt(plan: Plan, time: number): Need[] {
    const needs = new Map<string, Need>();
    const add = (stretch: Stretch, more: Pick<Need, "volume" | "isSeen">) => {
        const key = keyOf(stretch);
        const { path, start, end, offset } = stretch;
        const found = needs.get(key);
        needs.set(key, {
            key,
            path,
            offset,
            time: clamp(time, start, end - 1) + offset,
            moves: start <= time && time < end,
            volume: Math.max(found?.volume ?? 0, more.volume),
            isSeen: found?.isSeen || more.isSeen,
        });
    };
    for (const sound of plan.sounds)
        if (sound.start <= time && time < sound.end) add(sound, { volume: sound.volume, isSeen: false });
    for (const picture of picturesAt(plan, time)) add(picture, { volume: 0, isSeen: true });
    return [...needs.values()];
}

// How black the transitions make the picture, from 0 to 1. Their sound grows silent with it.
export function darknessAt({ transitions, duration }: Plan, time: number): number {
    let light = 1;
    for (const { style, start_ns: start, end_ns: end } of transitions) {
        if (style === "CROSSFADE" || time < start || time > end) continue;
        const part = (time - start) / (end - start);
        if (style === "FADE" && start === 0) light *= part;
        else if (style === "FADE" && end >= duration) light *= 1 - part;
        else light *= Math.abs(2 * part - 1);
    }
    return 1 - light;
}
