// Asks many elements for some codes.
#pragma once

#include "roadway/sections/code_list.h"

#include <algorithm>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>

/// Tells which elements carry one of some codes. Each list is looked through once: corridors have few different ones.
class CodeTest {
public:
    explicit CodeTest(std::set<std::string> codes) : codes_(std::move(codes)) {}

    const std::set<std::string>& codes() const { return codes_; }
    bool operator()(const CodeList& list) {
        // Most sides of a layer have no code, and most surfaces take no points by theirs.
        if (list.empty() || codes_.empty()) return false;
        const auto [known, isNew] = known_.try_emplace(list);
        if (isNew) known->second = std::ranges::any_of(list, [&](auto& code) { return codes_.contains(code); });
        return known->second;
    }

private:
    std::set<std::string> codes_;
    std::unordered_map<CodeList, bool> known_;
};
