// What projects share: objects of one drawing that others take over, class by class.
#pragma once

#include "platform/files/filename.h"
#include "platform/host/db/object_id.h"

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// Speaks for the objects of one class. The store makes it and keeps it.
class RvcPseShareObjectBase {
public:
    /// A shared object, by its handle in the drawing that the key names.
    struct Entry {
        RvcFilename path;
        CxDbHandle handle;
        uint64_t drawingKey = 0;
    };
    struct Request {
        std::string className;
        CxDbHandle handle;
        uint64_t drawingKey = 0;
    };
    struct Shortcut {
        RvcFilename path;
        std::string name;
    };
    struct Project {
        RvcFilename root;
        std::array<std::string, 3> folders; // of the project, of its shared objects, of those of this class
    };

    virtual ~RvcPseShareObjectBase() = default;
    virtual std::string sharedClassName() const = 0;

    // For the modules that keep projects
    /// The command by which users take over an object of the class.
    virtual std::string createReferenceCommand() const = 0;
    /// Appends the shared objects that the requested one needs.
    virtual void collectDependentShortcuts(CxDbDatabase* /*drawing*/, const Request&, std::vector<Shortcut>&) const {}
    /// The folder in which the shared objects of this class lie.
    RvcFilename itemFilePath() const;

    Project project;
    std::vector<Entry> entries; // what is shared of the class
};

/// Holds for each class of shared objects what speaks for it.
class ProjectStore {
public:
    using Maker = std::function<std::unique_ptr<RvcPseShareObjectBase>()>;

    void offer(std::string_view name, const Maker& make);
    void withdraw(std::string_view name);
    /// What speaks for a class of shared objects; null: nobody has offered it.
    RvcPseShareObjectBase* find(std::string_view sharedClass) const;

private:
    std::vector<std::pair<std::string, std::shared_ptr<RvcPseShareObjectBase>>> offered_;
};
ProjectStore& projectStore();
