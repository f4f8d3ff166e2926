-- Of a search that finds more than one answer holds: the page that the next search asks for beside the first.
ALTER TABLE novelty_strategy_state ADD COLUMN next_page INTEGER NOT NULL DEFAULT 1;
