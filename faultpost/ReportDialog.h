#pragma once

namespace kivo::faultpost {

class ReportCollector;

// Shows the dialog of the report's project, and sends the report. Returns when the user has closed the dialog. If the
// report is silent, or if there is no display, returns after the upload. If the project has no dialog, does nothing.
void RunReportDialog(ReportCollector &collector);

} // namespace kivo::faultpost
