#pragma once

// A stage shows the nodes of a story that have a text: the main one over the place, or the phone.

#include "core/Delegate.h"
#include "engine/scene/SceneObject.h"

class ZelJDNode;
class ZelStage;

class StageBase : public engine::Component {
    CLASS_TYPE(StageBase)

public:
    using Callback = core::Delegate<void()>;

    virtual bool GetCompleted() { return true; }       // the node has been shown whole
    virtual bool HidesWords() const { return false; }  // the line goes on below its window; FastForward turns the page
    virtual void Init() {}
    virtual void Show(ZelStage* stage) { Owner().SetActive(true); }
    // The base does not run the callback.
    virtual void Hide(Callback callback) { Owner().SetActive(false); }
    virtual void Remove() {}
    // Takes the line off the stage, and then calls back. The base does neither.
    virtual void CompleteCurrent(Callback callback) {}
    virtual void FastForward() {}
    virtual void RunNode(ZelJDNode& node) {}
    virtual float Foot() const { return Transform().LocalRect().y; }  // from which its frames count their heights
};
