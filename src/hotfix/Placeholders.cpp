// Classes that scripts may name, and that the app itself has no use for.

#include "app/helpers/Singleton.h"
#include "hotfix/ForScripts.h"
#include "resource/ResourceBase.h"

class ImageEvent : public core::Object {
    CLASS_TYPE(ImageEvent)
};
// Lists the type without members or a constructor: a script can name it but finds nothing of its
// own on it.
CLASS_MEMBERS(ImageEvent, core::Object)

struct PushNoticeData {
    STRUCT_TYPE(PushNoticeData)

    std::string title, msg, data;
};
// The base is void because a plain struct has none to inherit members from.
CLASS_MEMBERS(PushNoticeData, void, title, msg, data)

struct ZelBGMData {
    STRUCT_TYPE(ZelBGMData)
};
// The type has no fields, so making one is all that is offered to a script.
CLASS_MEMBERS(ZelBGMData, void, CONSTRUCTOR())

class QuelbaClassManager : public core::Object {
    CLASS_TYPE(QuelbaClassManager)

public:
    // Does nothing, and exists so that a script's call to it has something to reach.
    static void Initialize(Quelba::Script&) {}
};
CLASS_MEMBERS(QuelbaClassManager, core::Object, ADAPTED(Initialize))

namespace Quelba {

class ScriptResManager : public Singleton<ScriptResManager> {
    CLASS_TYPE(ScriptResManager)

public:
    void Init() {}
};
// Scripts read `instance`, which is answered by the singleton's Instance.
CLASS_MEMBERS(ScriptResManager, core::Object, ACCESSOR(instance, Instance), Init)

class ResourceTextAssetScript : public Resource::ResourceText {
    CLASS_TYPE(ResourceTextAssetScript)

public:
    using ResourceText::ResourceText;
};
CLASS_MEMBERS(ResourceTextAssetScript, Resource::ResourceText, CONSTRUCTOR(std::string))

}  // namespace Quelba

namespace Resource {

class ResourceScene : public ResourceBase {
    CLASS_TYPE(ResourceScene)

public:
    // The resource type is fixed here, so a caller gives the key alone; without one the key is
    // empty.
    explicit ResourceScene(std::string key = {}) : ResourceBase(std::move(key), EResType::Scene, "scene") {}
};
CLASS_MEMBERS(ResourceScene, ResourceBase, CONSTRUCTOR(std::string))

class ResourceCursor : public ResourceBase {
    CLASS_TYPE(ResourceCursor)

public:
    explicit ResourceCursor(std::string key = {}) : ResourceBase(std::move(key), EResType::Cursor, "cursor") {}
};
CLASS_MEMBERS(ResourceCursor, ResourceBase, CONSTRUCTOR(std::string))

}  // namespace Resource
