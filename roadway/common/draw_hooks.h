// What other modules add to the pictures of this one's entities.
#pragma once

#include <functional>
#include <map>
#include <string>

class CxDbEntity;
class TesStreamCxGi;

class DrawHooks {
public:
    using Hook = std::function<void(CxDbEntity&, TesStreamCxGi&)>;

    /// Sets a hook in place of the one that had the name; an empty hook only withdraws that.
    void set(const std::string& name, Hook hook);
    /// Calls all hooks by name, once the entity is drawn. Pictures without detail and entities that are in no drawing
    /// are left as they are.
    void call(CxDbEntity& entity, TesStreamCxGi& out) const;

private:
    std::map<std::string, Hook> hooks_;
};

DrawHooks& subassemblyDrawHooks();
DrawHooks& assemblyDrawHooks();
DrawHooks& corridorDrawHooks();
