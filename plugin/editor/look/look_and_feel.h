// The editor's colours and fonts, for its sliders, menus, tooltips and dialogs.
#pragma once

#include "plugin/editor/look/slider_painter.h"

namespace orvanthelium::QRV_GUI
{
class LookAndFeel : public juce::LookAndFeel_V4
{
public:
    LookAndFeel();

    void drawRotarySlider (juce::Graphics&, int x, int y, int width, int height, float position,
                           float startAngle, float endAngle, juce::Slider&) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;
    juce::Slider::SliderLayout getSliderLayout (juce::Slider&) override;
    juce::Font getSliderPopupFont (juce::Slider&) override { return menuFont; }

    juce::Font getPopupMenuFont() override { return menuFont; }
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                    int& width, int& height) override;

    juce::Rectangle<int> getTooltipBounds (const juce::String& text, juce::Point<int> mouse,
                                           juce::Rectangle<int> parentArea) override;
    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;

    juce::AlertWindow* createAlertWindow (const juce::String& title, const juce::String& message,
                                          const juce::String& button1, const juce::String& button2,
                                          const juce::String& button3, juce::MessageBoxIconType,
                                          int numButtons, juce::Component* associated) override;
    juce::Font getAlertWindowTitleFont() override { return menuFont.withHeight (19.0f); }
    juce::Font getAlertWindowMessageFont() override { return menuFont; }
    void drawAlertBox (juce::Graphics&, juce::AlertWindow&, const juce::Rectangle<int>& textArea,
                       juce::TextLayout&) override;

    juce::Typeface::Ptr getTypefaceForFont (const juce::Font&) override;

private:
    juce::TextLayout layOutTooltip (const juce::String& text) const;

    const juce::Typeface::Ptr typefaceA = artwork::typeface (artwork::Face::regular);
    const juce::Typeface::Ptr typefaceB = artwork::typeface (artwork::Face::light);
    const juce::Font menuFont;
    const SliderPainter sliderPainter;
};

// Message boxes and the framework's file dialog are windows of their own and take the module's default look.
// While the editor is open anywhere, that is ours: hold this through a `juce::SharedResourcePointer`.
struct DefaultLookAndFeel : LookAndFeel
{
    DefaultLookAndFeel() { setDefaultLookAndFeel (this); }
    ~DefaultLookAndFeel() override { setDefaultLookAndFeel (nullptr); }
};
} // namespace orvanthelium::QRV_GUI
