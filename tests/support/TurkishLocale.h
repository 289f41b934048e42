#pragma once

#include "tests/support/TempFolder.h"

#include <clocale>
#include <stdexcept>

namespace kivo::tests {

// As long as the object exists, the process uses a Turkish locale, as a game's script may choose: 0.5 is written "0,5",
// and the uppercase of i is not I. The locale is generated here, because it may not be installed.
class TurkishLocale {
public:
    TurkishLocale() {
        std::system("localedef --force --charmap=ANSI_X3.4-1968 --inputfile=tr_TR ./tr_TR >log 2>&1");
        setenv("LOCPATH", folder_.Path().c_str(), true);
        if (!std::setlocale(LC_ALL, "tr_TR")) throw std::runtime_error("There is no Turkish locale");
    }
    ~TurkishLocale() {
        std::setlocale(LC_ALL, "C");
        unsetenv("LOCPATH");
    }

private:
    const TempFolder folder_;
};

} // namespace kivo::tests
