#pragma once

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <string>

#include <gtest/gtest.h>

namespace kivo::tests {

// As long as the object exists, printf writes 1.5 as "1,5", as if a script had chosen a German player's locale.
class GermanNumbers {
public:
    GermanNumbers() {
        static const Locale locale;
        setenv("LOCPATH", locale.folder.c_str(), 1);
        EXPECT_TRUE(std::setlocale(LC_NUMERIC, "de_DE.UTF-8"));
    }
    ~GermanNumbers() {
        std::setlocale(LC_NUMERIC, "C");
        unsetenv("LOCPATH");
    }

private:
    struct Locale {
        Locale() {
            folder = (std::filesystem::temp_directory_path() / "kivo-locale-XXXXXX").string();
            EXPECT_TRUE(mkdtemp(folder.data()));
            EXPECT_EQ(std::system(("localedef -i de_DE -f UTF-8 " + folder + "/de_DE.UTF-8").c_str()), 0);
        }
        ~Locale() { std::filesystem::remove_all(folder); }
        std::string folder;
    };
};

} // namespace kivo::tests
