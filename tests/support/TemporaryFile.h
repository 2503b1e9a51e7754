/*
 * Writes given bytes under a chosen name into a newly made folder and removes that folder with all
 * its contents at the end.
 */
#pragma once

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <span>
#include <string>
#include <utility>

// A file in a folder of its own, gone when the test is over.
class TemporaryFile {
public:
    TemporaryFile(std::string fileName, std::span<const std::uint8_t> bytes) : name_(std::move(fileName)) {
        // Not const, because mkdtemp writes the name it chose over the X's.
        auto pattern = (std::filesystem::temp_directory_path() / "orvan-XXXXXX").string();
        folder_ = ::mkdtemp(pattern.data());
        // The stream is a temporary, so the file is closed when this statement ends.
        std::ofstream(path(), std::ios::binary)
            .write(reinterpret_cast<const char *>(bytes.data()), std::ssize(bytes));
    }
    ~TemporaryFile() { std::filesystem::remove_all(folder_); }
    // A copy would remove the same folder when it went, while the other still used it.
    TemporaryFile(const TemporaryFile &) = delete;
    TemporaryFile &operator=(const TemporaryFile &) = delete;

    std::string path() const { return (folder_ / name_).string(); }

private:
    std::string name_;
    std::filesystem::path folder_;
};
