#include <cmath>

#include "Core/Actions/Service.h"
#include "Core/Options/Service.h"
#include "Core/Serialization/DSL.h"
#include "Forms/GeneralPages.h"
#include "Forms/TestPages.h"

namespace Brantex {
namespace {

// A value other than the one that the control has, as a user could enter it; none when there is no other.
std::optional<TVariant> OtherValue(const TControl& control) {
  switch (control.Kind) {
    case TControl::CheckBox: return !(control.Value.IsNull() || control.On());
    case TControl::Radio: return control.On() ? std::nullopt : std::optional<TVariant>(true);
    case TControl::Edit:
    case TControl::Password:
    case TControl::Memo: return control.Text() + "7";
    case TControl::Spin: return control.Value.ToInt64() == control.Min + 1 ? control.Min + 2 : control.Min + 1;
    case TControl::Date: return TDateTime{control.Value.ToDouble() + 40000};
    case TControl::Time: {  // another time of the same day
      const double old = control.Value.ToDouble();
      return TDateTime{old - std::floor(old) < 0.5 ? old + 0.25 : old - 0.25};
    }
    case TControl::DropDown:
    case TControl::Combo:
      for (size_t i = 0; i < control.Items.size(); ++i) {
        if (int(i) != control.Index() && !control.Items[i].empty())
          return control.Value.IsText() ? TVariant(control.Items[i]) : TVariant(int(i));
      }
      return std::nullopt;
    default: return std::nullopt;
  }
}

// All pages of all packages: showing and saving one changes nothing, and what a user changes is stored.
TEST(AllPages, KeepWhatTheyShow) {
  TPagesTest start("TCommentAction");
  int checked = 0;
  std::string missing;
  for (const auto& category : ActionService().GetCategories()) {
    for (const auto& type : category->Types) {
      for (const std::string& name : ActionService().GetPropertyPages(*type->ActionClass)) {
        SCOPED_TRACE(type->ActionClass->Name + " " + name);
        if (!NewPropertyPage(name)) {
          missing += " " + name;
          continue;
        }
        ++checked;
        TPagesTest test(type->ActionClass->Name);
        auto text = [&] { return TDSLWriter::WriteToStream(test.Instance->GetProject(), TEncoding::UTF8); };
        const std::string before = text();
        TPropertyPage& page = test.Show(name);
        page.WriteActionData(*test.Action);
        EXPECT_EQ(text(), before) << "shown and saved";
        for (size_t i = 0; i < page.Controls().size(); ++i) {
          TPropertyPage& changed = test.Show(name);
          TControl& control = changed.Controls()[i];
          const auto value = control.IsShown() && control.IsUsable() && !control.Bindings.empty() ? OtherValue(control) : std::nullopt;
          if (!value) continue;
          changed.Change(control, *value);
          const std::string shown = control.Value.ToText();
          changed.WriteActionData(*test.Action);
          EXPECT_EQ(test.Show(name).Controls()[i].Value.ToText(), shown) << control.Name;
        }
      }
    }
  }
  EXPECT_GT(checked, 0);
  RecordProperty("missing", missing);
}

TEST(AllPages, KeepOptions) {
  TPagesTest start("TCommentAction");
  auto list = OptionsService().OptionsList();
  for (int i = 0; i < list->GetCount(); ++i) {
    const POptionsObject options = list->GetOptions(i);
    const auto read = [&](size_t page) {
      auto pages = PagesOf(*options);
      pages[page]->SetHost(&start.Host);
      pages[page]->ReadOptions(*options);
      return std::move(pages[page]);
    };
    for (size_t p = 0; p < PagesOf(*options).size(); ++p) {
      for (size_t c = 0; c < read(p)->Controls().size(); ++c) {
        const auto page = read(p);
        TControl& control = page->Controls()[c];
        EXPECT_FALSE(control.IsMissing) << page->PageName() << ": " << control.Name;
        const auto value = control.IsShown() && control.IsUsable() && !control.Bindings.empty() ? OtherValue(control) : std::nullopt;
        if (!value) continue;
        page->Change(control, *value);
        try {
          page->WriteOptions(*options);
        } catch (const Exception&) {  // it doesn't take every text
          continue;
        }
        EXPECT_EQ(read(p)->Controls()[c].Value.ToText(), control.Value.ToText()) << page->PageName() << ": " << control.Name;
      }
    }
  }
}

}  // namespace
}  // namespace Brantex
