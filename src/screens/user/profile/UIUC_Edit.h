#pragma once

// The profile editor. A field is saved when the reader leaves it.

#include "engine/ui/InputField.h"
#include "net/account/ProfileLogic.h"
#include "ui/UICtrlBase.h"

class UIUC_Edit : public UIBase {
    CLASS_TYPE(UIUC_Edit)
    CLASS_FIELDS((engine::Ref<engine::Image>, img_head),
                 (engine::Ref<engine::Label>, txt_region, txt_number_name, txt_number_school, txt_number_bio),
                 (engine::Ref<engine::InputField>, input_name, input_school, input_bio),
                 (engine::Ref<engine::Button>, brn_back, btn_head, btn_region, btn_set, btn_logOut))

public:
    int Number_Name = 25, Number_School = 50, Number_Bio = 35;  // the longest texts

    void Refresh();
    void RefreshUserHeader(int event, const EventArgs& args);
    void RefreshUserPos(int event, const EventArgs& args);

    void OnValueChanged_Name(const std::string& value) { Filter(NameEntry(), value); }
    void OnChangeEnd_Name(const std::string& value) { Save(NameEntry(), value); }
    void OnValueChanged_Bio(const std::string& value) { Filter(BioEntry(), value); }
    void OnChangeEnd_Bio(const std::string& value) { Save(BioEntry(), value); }
    void OnValueChanged_School(const std::string& value);  // which only this device keeps

    void OnClick_Back();
    void OnClick_Head();
    void OnClick_Region();
    void OnClick_LogOut();

protected:
    void OnCreate() override;

private:
    struct Entry {
        ChangeUserInfoType kind;
        engine::InputField& field;
        engine::Label& counter;
        int limit;
        std::string& filled;
    };
    Entry NameEntry() { return {ChangeUserInfoType::Name, *input_name, *txt_number_name, Number_Name, filledName}; }
    Entry BioEntry() { return {ChangeUserInfoType::Introduce, *input_bio, *txt_number_bio, Number_Bio, filledBio}; }
    void RefreshTexts(int event, const EventArgs& args);  // but for the one that is being written
    static void Fill(const Entry& entry);
    static void Filter(const Entry& entry, const std::string& value);
    static void Save(const Entry& entry, const std::string& value);

    // What the fields took of the profile. A name that a social account brought may be longer than they allow, and is
    // not to be cut for having been looked at.
    std::string filledName, filledBio;
};

class CtrlViewEdit : public UI::UICtrlBase {
    CLASS_TYPE(CtrlViewEdit)

public:
    engine::Ref<UIUC_Edit> view;

    void OnCreated(core::Object* made) override { KeepView(view, made); }
    void ShowAfterUpdate() override;
};
