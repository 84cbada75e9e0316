// Settings that outlive the program: of the user and of the machine.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// One key of the product's settings, like "TES\CorridorSection". Names ignore case, and making a key object touches
/// nothing. The user's settings are kept in the folder for user configuration, the machine's in "INSTALL_DIR", each in
/// one JSON file that people may read and edit.
class RegistryKey {
public:
    enum class Root { user, machine };

    explicit RegistryKey(Root root, std::string_view path = {});

    bool exists() const;
    /// Makes the key; true when it is there afterwards.
    bool create();

    /// The value as text; `otherwise` when the key or the value is missing.
    std::string text(std::string_view value, std::string_view otherwise = {}) const;
    int32_t number(std::string_view value, int32_t otherwise = 0) const;
    /// Stores a text, and makes a missing key. False when the settings cannot be written: then nothing changes.
    bool setText(std::string_view value, std::string_view text);

private:
    Root root_;
    std::string path_;
};
