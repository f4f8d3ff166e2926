import { useKept } from "../../../hooks/useKept";
import { Button } from "../../../kit/Button";
import { LibraryList } from "../LibraryList";
import { SourceCard } from "../SourceCard";
import type { AddingProps } from "./AddSource";

export function FromLibrary({ linked, onPick }: AddingProps) {
    const [search, setSearch] = useKept("fuente de la biblioteca", "");
    return (
        <LibraryList {...{ linked, search }} onSearch={setSearch}>
            {(source) => (
                <>
                    <SourceCard compact source={source} />
                    <Button
                        size="sm"
                        aria-label={`Elegir ${source.title || "(sin título)"}`}
                        onClick={() => {
                            setSearch("");
                            onPick(source);
                        }}
                    >
                        Elegir
                    </Button>
                </>
            )}
        </LibraryList>
    );
}
