#include "domain/feedback.h"

#include "core/id.h"
#include "core/time.h"

namespace vellamor
{

void record_feedback(Transaction& transaction, const Feedback& feedback)
{
    transaction.execute("INSERT INTO feedback_events (id, subject_type, subject_id, signal, line_id, reason, "
                        "features, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
                        new_id(), feedback.subject_type, feedback.subject_id, feedback.signal,
                        feedback.line_id, feedback.reason, feedback.features, now_rfc3339());
}

}
