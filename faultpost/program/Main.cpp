// faultpost FaultpostMem EVENT                      reports a client that has crashed and is waiting
// faultpost LIST ADDRESS PROJECT IDENTIFIER         sends the files in the list, which are separated by '|'

#include "faultpost/ReportCollector.h"
#include "faultpost/ReportDialog.h"
#include "platform/NamedEvent.h"

int main(int count, char **words) {
    using namespace kivo::faultpost;
    ReportCollector collector;
    if (count == 3) {
        // If this fails, do not set the event. The client then writes the dump itself.
        if (!collector.CollectFromHandover()) return 1;
        platform::NamedEvent taken;
        if (taken.Open(words[2])) taken.Set();
    } else if (count == 5) {
        collector.CollectFromArguments({words[1], words[2], words[3], words[4]});
    } else {
        return 2;
    }
    RunReportDialog(collector);
    return 0;
}
