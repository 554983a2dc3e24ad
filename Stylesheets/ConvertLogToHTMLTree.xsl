<?xml version="1.0" encoding="UTF-8"?>
<!-- The tree view of a log: what an action list or action ran stands below it. What failed is open. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
  <xsl:include href="LogPage.xsl"/>

  <xsl:template name="rows"><xsl:call-template name="children"/></xsl:template>

  <xsl:template name="children">
    <xsl:apply-templates select="actionlist | action[$ErrorsOnly != '1' or descendant-or-self::action[@status='6' or @status='7']]"/>
  </xsl:template>

  <xsl:template match="actionlist">
    <details class="row list" id="{generate-id()}" open="" style="--depth: {count(ancestor::*) - 1}">
      <xsl:call-template name="line"/>
      <xsl:call-template name="children"/>
    </details>
  </xsl:template>

  <xsl:template match="action">
    <details id="{generate-id()}" style="--depth: {count(ancestor::*) - 1}">
      <xsl:attribute name="class">row<xsl:call-template name="state"/><xsl:if test="not(*)"> leaf</xsl:if></xsl:attribute>
      <xsl:if test="descendant-or-self::action[@status='6' or @status='7']"><xsl:attribute name="open"/></xsl:if>
      <xsl:call-template name="line"/>
      <xsl:call-template name="output"/>
      <xsl:call-template name="children"/>
    </details>
  </xsl:template>
</xsl:stylesheet>
