// The editor's colours and fonts, for its sliders, menus, tooltips and dialogs.
#include "plugin/editor/look/look_and_feel.h"

#include "plugin/editor/controls/rotary_slider.h"

namespace orvanthelium::QRV_GUI
{
namespace
{
const juce::Colour ground (0xff09192a), panel (0xff163f6b), accent (0xff009eff), bright (0xffb7e4f7),
    warning (0xffd7268b);

constexpr int tooltipPadding = 10;

juce::LookAndFeel_V4::ColourScheme colourScheme()
{
    return { /* window */ ground,
             /* widget */ ground,
             /* menu */ ground,
             /* outline */ panel,
             /* text */ bright,
             /* fill */ accent,
             /* highlighted text */ bright,
             /* highlighted fill */ panel,
             /* menu text */ accent };
}

// The style must be the typeface's own, or the framework drops the typeface.
juce::Font makeFont (const juce::Typeface::Ptr& typeface, float height, const char* style, float kerning)
{
    juce::Font font (typeface);
    font.setSizeAndStyle (height, style, 1.0f, kerning);
    return font;
}

// A knob's value box, which is hardly larger than its text.
class ValueBox : public juce::Label, private juce::KeyListener
{
    juce::TextEditor* createEditorComponent() override
    {
        auto* editor = Label::createEditorComponent();
        editor->setBorder (getBorderSize());
        editor->setIndents (0, 0);
        editor->setJustification (getJustificationType());
        editor->setColour (juce::TextEditor::backgroundColourId, juce::Colours::transparentBlack);
        editor->setColour (juce::TextEditor::outlineColourId, juce::Colours::transparentBlack);
        editor->addKeyListener (this);
        return editor;
    }

    // Tab takes the value, as Enter does. Otherwise a 5, Tab and a 7 would make 57.
    bool keyPressed (const juce::KeyPress& key, Component*) override
    {
        const bool isTab = key.isKeyCode (juce::KeyPress::tabKey);
        if (isTab)
            hideEditor (false);
        return isTab;
    }
    using Label::keyPressed;

    // A label is modal while it is edited, but its knob must go on hearing the mouse leave and come back.
    bool canModalEventBeSentToComponent (const Component* target) override
    {
        return target == getParentComponent();
    }
};

void drawWarningSign (juce::Graphics& g, juce::Rectangle<float> area, const juce::Font& font)
{
    juce::Path triangle;
    triangle.addTriangle ({ area.getCentreX(), area.getY() }, area.getBottomRight(), area.getBottomLeft());

    g.setColour (warning);
    g.strokePath (triangle.createPathWithRoundedCorners (4.0f), juce::PathStrokeType (2.0f));
    g.setFont (font);
    g.drawText ("!", area.withTrimmedTop (area.getHeight() / 4), juce::Justification::centred);
}
} // namespace

LookAndFeel::LookAndFeel()
    : LookAndFeel_V4 (colourScheme()), menuFont (makeFont (typefaceA, 14.0f, "Regular", 0.05f)),
      sliderPainter (makeFont (typefaceA, 24.0f, "Regular", 0.0f),
                     makeFont (typefaceB, 18.0f, "Light", -0.01f))
{
    setColour (juce::TooltipWindow::textColourId, accent);
    setColour (juce::TooltipWindow::outlineColourId, panel);
    setColour (juce::TooltipWindow::backgroundColourId, ground);
    setColour (juce::TextButton::buttonColourId, panel);
    setColour (juce::Slider::textBoxOutlineColourId, juce::Colours::transparentBlack);
}

void LookAndFeel::drawRotarySlider (juce::Graphics& g, int x, int y, int width, int height, float, float,
                                    float, juce::Slider& slider)
{
    sliderPainter.paint (g, { x, y, width, height }, slider);
}

juce::Label* LookAndFeel::createSliderTextBox (juce::Slider& slider)
{
    using juce::Label, juce::Justification;

    auto* knob = dynamic_cast<RotarySliderWithLabels*> (&slider);
    auto box = knob != nullptr ? std::make_unique<ValueBox>() : std::make_unique<Label>();
    box->setColour (Label::outlineWhenEditingColourId,
                    slider.findColour (juce::Slider::textBoxOutlineColourId));

    if (knob == nullptr)
    {
        box->setJustificationType (Justification::centred);
        box->setColour (Label::textColourId, slider.findColour (juce::Slider::textBoxTextColourId));
        box->setColour (Label::textWhenEditingColourId, box->findColour (Label::textColourId));
        box->setFont (juce::Font (11.0f));
        return box.release();
    }

    const auto& style = sliderPainter.valueStyleOf (slider);
    box->setJustificationType (Justification::centred);
    box->setBorderSize ({});
    box->setColour (Label::textColourId, style.colour);
    box->setColour (Label::textWhenEditingColourId, style.colour.withAlpha (1.0f));
    box->setFont (style.font);
    box->setMouseCursor (juce::MouseCursor::IBeamCursor);
    box->addListener (knob);
    return box.release();
}

juce::Slider::SliderLayout LookAndFeel::getSliderLayout (juce::Slider& slider)
{
    auto layout = LookAndFeel_V2::getSliderLayout (slider);
    auto& box = layout.textBoxBounds;

    // A small knob's picture lies left of the middle of its component, and so must its number.
    const bool isBig = kindOf (slider) == SliderKind::bigKnob;
    box.setPosition (isBig ? (slider.getWidth() - box.getWidth()) / 2 : 0,
                     int ((slider.getHeight() - 1.5 * box.getHeight()) * 0.5));
    return layout;
}

void LookAndFeel::drawPopupMenuBackground (juce::Graphics& g, int width, int height)
{
    g.fillAll (findColour (juce::PopupMenu::backgroundColourId));
    g.setColour (panel);
    g.drawRect (0, 0, width, height);
}

void LookAndFeel::getIdealPopupMenuItemSize (const juce::String& text, bool isSeparator, int standardHeight,
                                             int& width, int& height)
{
    constexpr int rowHeight = 26;
    LookAndFeel_V4::getIdealPopupMenuItemSize (
        text, isSeparator, standardHeight > 0 || isSeparator ? standardHeight : rowHeight, width, height);
}

// Tabs separate a tooltip's paragraphs.
juce::TextLayout LookAndFeel::layOutTooltip (const juce::String& text) const
{
    constexpr float widestLine = 400.0f;

    auto paragraphs = juce::StringArray::fromTokens (text, "\t", {});
    paragraphs.removeEmptyStrings();

    juce::AttributedString words;
    words.setLineSpacing (3.0f);
    words.append (paragraphs.joinIntoString ("\n"), menuFont, findColour (juce::TooltipWindow::textColourId));

    juce::TextLayout layout;
    layout.createLayout (words, widestLine);
    return layout;
}

juce::Rectangle<int> LookAndFeel::getTooltipBounds (const juce::String& text, juce::Point<int> mouse,
                                                    juce::Rectangle<int> parentArea)
{
    const auto layout = layOutTooltip (text);
    const int width = int (std::ceil (layout.getWidth())) + 2 * tooltipPadding;
    const int height = int (std::ceil (layout.getHeight())) + 2 * tooltipPadding;

    // Towards the middle of the window, clear of the pointer.
    return juce::Rectangle (mouse.x > parentArea.getCentreX() ? mouse.x - width - 12 : mouse.x + 24,
                            mouse.y > parentArea.getCentreY() ? mouse.y - height - 6 : mouse.y + 6, width,
                            height)
        .constrainedWithin (parentArea);
}

void LookAndFeel::drawTooltip (juce::Graphics& g, const juce::String& text, int width, int height)
{
    const juce::Rectangle bounds (width, height);
    g.fillAll (findColour (juce::TooltipWindow::backgroundColourId));
    g.setColour (findColour (juce::TooltipWindow::outlineColourId));
    g.drawRect (bounds);
    layOutTooltip (text).draw (g, bounds.reduced (tooltipPadding).toFloat());
}

// No single key says yes to a question: Enter after a file dialog, or the R that records in some hosts, may
// come by habit. Enter means no until Tab has reached the other button.
juce::AlertWindow* LookAndFeel::createAlertWindow (const juce::String& title, const juce::String& message,
                                                   const juce::String& button1, const juce::String& button2,
                                                   const juce::String& button3, juce::MessageBoxIconType icon,
                                                   int numButtons, juce::Component* associated)
{
    auto* box = LookAndFeel_V4::createAlertWindow (title, message, button1, button2, button3, icon,
                                                   numButtons, associated);
    for (auto* child : box->getChildren())
        if (auto* button = dynamic_cast<juce::Button*> (child);
            button != nullptr && button->getCommandID() != 0) // which is the answer: 0 for no and "Got it"
        {
            button->clearShortcuts();
            button->setExplicitFocusOrder (2); // behind the others, which have 1
        }
    return box;
}

void LookAndFeel::drawAlertBox (juce::Graphics& g, juce::AlertWindow& alert, const juce::Rectangle<int>&,
                                juce::TextLayout& text)
{
    g.fillAll (alert.findColour (juce::AlertWindow::backgroundColourId));
    g.setColour (alert.findColour (juce::AlertWindow::outlineColourId));
    g.drawRect (alert.getLocalBounds());

    auto area = alert.getLocalBounds().reduced (30).toFloat();
    if (alert.getAlertType() != juce::MessageBoxIconType::NoIcon)
        drawWarningSign (g, area.removeFromLeft (60.0f).withSize (40.0f, 35.0f), getAlertWindowTitleFont());
    text.draw (g, area);
}

juce::Typeface::Ptr LookAndFeel::getTypefaceForFont (const juce::Font& font)
{
    const bool namesNoFace = font.getTypefaceName() == juce::Font::getDefaultSansSerifFontName();
    return namesNoFace ? typefaceA : LookAndFeel_V4::getTypefaceForFont (font);
}
} // namespace orvanthelium::QRV_GUI
