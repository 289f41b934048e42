#pragma once

namespace kivo::faultpost {

class ReportCollector;

// Sends the report behind its project's dialog, and returns when the user has closed that; for a silent report, or
// without a display, when the upload is over. A project that has no dialog is not sent.
void RunReportDialog(ReportCollector &collector);

} // namespace kivo::faultpost
