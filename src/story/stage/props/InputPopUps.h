#pragma once

// The reader writes something that the story keeps: a name, or the value of a variable. There is no way on but an entry
// that is accepted; an empty field takes what it offers, as it stands.

#include <string>

#include "engine/ui/InputField.h"
#include "story/data/chapter/ZelCommand.h"
#include "story/stage/props/StoryPopUp.h"

class InputPopUp : public StoryPopUp {
    CLASS_TYPE(InputPopUp)
    CLASS_FIELDS((engine::Ref<engine::InputField>, _input_field), (engine::Ref<engine::Label>, _placeholder),
                 (engine::Ref<engine::Button>, _ok_btn))

public:
    static constexpr int kUsualLength = 11;
    int maxLength = kUsualLength;  // of what is typed, as the field counts
    std::string bindingName;

    void Show(Callback completion);
    void OnClickOk();

protected:
    void OnStart() override;
    virtual std::string Offer() const { return bindingName; }
    virtual void Store(const std::string& entry) {}

private:
    std::string Cleaned(const std::string& typed) const;
};

class InputChNameUI : public InputPopUp {
    CLASS_TYPE(InputChNameUI)

public:
    bool useSystemName = false;  // it is the protagonist's name too

    using InputPopUp::Init;
    void Init(const std::string& name, const std::string& systemName);  // systemName: "name", or not

protected:
    void Store(const std::string& entry) override;
};

class InputVarUI : public InputPopUp {
    CLASS_TYPE(InputVarUI)
    CLASS_FIELDS((engine::Ref<engine::Label>, title))

public:
    using InputPopUp::Init;
    void Init(const InputVar& input);

protected:
    std::string Offer() const override;  // the story's own, else what the variable holds
    void Store(const std::string& entry) override;

private:
    std::string defaultText;
};
