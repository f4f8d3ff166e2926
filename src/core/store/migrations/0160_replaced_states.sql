-- What was edited by somebody who may not know yet that it was replaced. Puts his changes together with the others.
CREATE TABLE replaced_states (
    entity_type TEXT NOT NULL,
    entity_id TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    snapshot TEXT NOT NULL,
    replaced_at TEXT NOT NULL,
    PRIMARY KEY (entity_type, entity_id, updated_at)
);
