import type { Audience, TextLocation } from "../../api/contracts";
import { useMethod } from "../../hooks/useMethod";

export type AnalysedText = {
    title: string;
    text: string;
    // Between the words, when it is said.
    pauses?: number;
    audience: Audience;
    line: string | null;
    // Shows a stretch of the text, counted in characters, where it is written.
    onSelect: (stretch: TextLocation) => void;
};

// Whoever asks for the same text shares the answer.
export function useAnalysis({ title, text, pauses, audience, line }: Omit<AnalysedText, "onSelect">) {
    return useMethod(
        "editorial.analyze_text",
        text ? { topic: title, text, pauses_ms: pauses, audience, line_id: line } : null,
        { changes: ["brand_profile", "editorial_memory"], isFleeting: true },
    );
}
