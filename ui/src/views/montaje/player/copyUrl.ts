import { mediaUrl } from "../../../api/connection";
import type { Derivatives, ThumbsRef } from "../../../api/contracts";

// Copies that were made anew have the names of the old ones, which the browser may still hold.
export function copyUrl(path: string, copies: Pick<Derivatives, "built_at"> | null) {
    return `${mediaUrl(path)}&v=${encodeURIComponent(copies?.built_at ?? "")}`;
}

export function thumbnailPath({ dir }: ThumbsRef, index: number) {
    return `${dir}/m_${String(index + 1).padStart(5, "0")}.jpg`;
}
