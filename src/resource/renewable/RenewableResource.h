#pragma once

// Pictures and sounds that are fetched when they are first needed: covers, posters.

namespace Resource {

class RenewableResource {
public:
    static void Init() {}  // when the version check has passed
};

}  // namespace Resource
