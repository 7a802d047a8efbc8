#include <gtest/gtest.h>

#include "driversupport/formulas/evaluator.h"
#include "driversupport/virtual/calculated_variables.h"
#include "fuzz/fuzz.h"
#include "support/meridane_setup.h"
#include "support/value.h"

// The formula is the first line; the others are named a, b, c and so on.
TEST(Fuzz, Formulas) {
  QDMeridaneSetup setup;
  ThrowAt(
      [](std::string_view bytes) {
        std::wstring text = Utf8ToWide(bytes);
        std::erase(text, L'\0');
        XmlDocument formulas;
        formulas.Create(L"formules");
        std::wstring first = text.substr(0, text.find(L'\n'));
        wchar_t name[] = L"a";
        for (size_t end = text.find(L'\n'); end != std::wstring::npos && name[0] <= 'z';) {
          const size_t next = text.find(L'\n', end + 1);
          XmlNode* node = formulas.Root()->NewChild(L"formule");
          node->SetValue(L"name", name);
          node->SetValue(L"text", text.substr(end + 1, next - end - 1).c_str());
          ++name[0];
          end = next;
        }

        QDEvaluator formula(first.c_str());
        const int analysis = formula.AnalizeExpression();
        ASSERT_TRUE(analysis >= -1 && analysis <= 1);
        ASSERT_LE(formula.ErrorPosition(), static_cast<int>(first.size()));
        formula.SetFormules(&formulas);
        double value = 0;
        int type = -1;
        const int code = formula.Evaluate(value, type);
        ASSERT_TRUE(code >= 0 && code <= 81) << code;
        const bool has_value = type != -1;
        ASSERT_TRUE(has_value || (code != 0 && value == kNoFormulaValue));
        if (analysis >= 0 && code == 0) {
          ASSERT_EQ(type, analysis);
        }
        QDEvaluator copy(formula);
        int again = -1;
        ASSERT_EQ(copy.Evaluate(value, again), code);
        ASSERT_EQ(again, type);
      },
      {"2+3*4^-2/(5-1)", "if(a>b && !(c==1),max(a,2.5e-3),-min(b,[M.VI1]))\n2*b\nc-1\n7",
       "atan2(pi,e())+mod(-7.9,3)-round(tan(2))||1<=2!=3", "a\nb\na", "sqrt(a-1)+x\nx",
       "log10(secondsinperiod)/beginyear-endday+dayofweek", "((((1))))- -2"});
}

TEST(Fuzz, CalculatedVariables) {
  QDMeridaneSetup setup;
  ThrowAt(
      [](std::string_view bytes) {
        XmlDocument group;
        if (!group.Parse(std::string(bytes).c_str())) return;
        QDDriverVirtualCalculatedVariables driver;
        driver.LoadCfg(*group.Root());
        driver.Start();
        for (int i = 0; i < driver.NVars(); ++i) {
          QDValue value;
          const bool has_value = driver.ReadValue(i, value);
          ASSERT_EQ(value.IsNumeric(), has_value);
        }
      },
      {"<g><name>G</name><variables><v><name>A</name><value>[R$CAL_G.B]+[R$CAL_G.C]</value></v>"
       "<v><name>B</name><value>[R$CAL_G.C]*2</value><sampleMode>MAX</sampleMode></v>"
       "<v><name>C</name><value>5</value><isForced>T</isForced><units>kg</units></v>"
       "</variables></g>"});
}
