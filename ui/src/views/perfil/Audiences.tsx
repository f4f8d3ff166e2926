import { useMethod } from "../../hooks/useMethod";
import { Loaded } from "../../kit/Loaded";
import { Panel } from "../../kit/Page";
import { Scrolled } from "./Scrolled";

export function Audiences() {
    const audiences = useMethod("editorial.audiences", {}, { changes: [] });
    return (
        <Scrolled>
            <Panel
                title="Perfiles de audiencia"
                description="Referencias orientativas que usa el análisis de legibilidad según a quién te diriges. Un mensaje clínico puede simplificarse sin cambiar su certeza ni sus condiciones: al crear una variante, Vellamor comprueba que conserva cifras, cautelas y poblaciones."
            >
                <Loaded from={audiences} label="Cargando perfiles de audiencia…">
                    {(profiles) => (
                        <ul className="perfil-audiences">
                            {profiles.map((profile) => (
                                <li key={profile.audience}>
                                    <h3>{profile.label}</h3>
                                    <p>
                                        {profile.description} Frases de hasta {profile.max_sentence_words}{" "}
                                        palabras · índice de legibilidad orientativo{" "}
                                        {profile.target_readability_min}–{profile.target_readability_max} ·
                                        términos técnicos hasta {Math.round(profile.max_term_density * 100)}{" "}
                                        %.
                                    </p>
                                    <ul>
                                        {profile.guidance.map((advice) => (
                                            <li key={advice}>{advice}</li>
                                        ))}
                                    </ul>
                                </li>
                            ))}
                        </ul>
                    )}
                </Loaded>
            </Panel>
        </Scrolled>
    );
}
