// What was found out about a value that changes seldom, kept beside it.
#pragma once

#include <memory>
#include <utility>
#include <vector>

/// Things found out about a value, one of each type. A copy of the value has none, since it may be changed; whoever
/// changes the value itself forgets them. They make no difference between values.
class Findings {
public:
    Findings() = default;
    Findings(const Findings&) {}
    Findings& operator=(const Findings&) {
        forget();
        return *this;
    }

    /// Gives the one `Found`, which is made from the arguments when it is first asked for.
    template <class Found, class... From> const Found& get(const From&... from) const {
        for (const auto& [type, found] : all_)
            if (type == &typeOf<Found>) return *static_cast<const Found*>(found.get());
        auto found = std::make_shared<const Found>(from...);
        all_.emplace_back(&typeOf<Found>, found);
        return *found;
    }
    void forget() { all_.clear(); }
    bool operator==(const Findings&) const { return true; }

private:
    /// Its place stands for the type: several source files may have one of the same name.
    template <class Found> static inline char typeOf = 0;
    mutable std::vector<std::pair<const char*, std::shared_ptr<const void>>> all_;
};
