#pragma once

#include "domain/records/journal.h"

#include <filesystem>

// What happened in a recording, written down as it happened. Entries are only ever added.
namespace vellamor::sessions
{

// Returns once the entry is on the storage device. One at a time for each session.
void append_journal(const std::filesystem::path& folder, const JournalEntry& entry);

// Without the lines that can't be read, such as one that a crash has torn. Empty when there is no journal.
std::vector<JournalEntry> read_journal(const std::filesystem::path& folder);

}
